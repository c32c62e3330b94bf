#pragma once

#include "records/forward.h"

// The points of every analyzer.
namespace engine::devices::fra {

// In degrees; 270 straight down.
double PhaseDeg(double im, double re);
double Magnitude(double im, double re);

// In the 16-bit scale of the channel's voltage range.
quint16 VoltageToRaw(float Volt, int Chan);

// Appends a copy of the channel's status that carries the point and its voltage. On the UI thread.
void WriteDataPoint(int TestChan, const records::TFRADataPoint &point);

} // namespace engine::devices::fra
