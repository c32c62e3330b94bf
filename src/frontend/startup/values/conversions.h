#pragma once

#include "records/forward.h"

#include <QString>

// From the boards' codes to units, and from values to the texts of the displays: for what the tester program
// shows. What the engine decides or records by takes engine/link/readings/conversions.h.
namespace frontend {

inline constexpr double rawFullScale = 65535;

// What a count of the status record (a time or a charge) stands for: it has four decimals.
constexpr double fixedValue(qint64 count)
{
    return double(count) / 10000;
}

constexpr qint32 Low24Bits(qint32 value)
{
    return value % (1 << 24);
}

// Half the size in the low 15 bits, and the sign in the top one.
quint16 ShiftWordRight(qint32 value);

float RawToValue(quint16 raw, float scale);
float RawToValueOffset(quint16 raw, float scale, float offset);
// In mAh when the full scale is in A. `charge` is a fixedValue.
float RawToCapacity(double charge, float fullScale, float tickFactor, float divisor);

// By the range in MRBstate: what Imax is divided by (never 0), and what the counters are divided by.
double rangeDivisor(const records::CdParm &charge, quint8 MRBstate);
double rangeRatio(const records::CdParm &charge, quint8 MRBstate);
// Board types 0 and 4.
bool hasOneRange(quint8 brdType);

// The same for a channel's present range.
float GetRangeFullScale(int channel);
float GetRangeRatio(int channel);
float channelVoltage(int channel);

// The hundredths of a second in one tick of the board.
float tickFactor(int systemType, int minorTic, int activeChan);

// For platform::formatMask, chosen by the value's size: for currents and powers, for voltages and energies.
QStringView adaptiveMask(float value);
QStringView voltageMask(float value);

// The value in its mask.
QString FormatAdaptiveDigits(float value);
QString FormatVoltageDigits(float value);
QString FormatEnergyDigits(float value);

} // namespace frontend
