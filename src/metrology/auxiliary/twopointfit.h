#pragma once

#include "platform/result.h"
#include "records/forward.h"

#include <span>

namespace metrology {

struct ReferencePoint {
    float value = 0; // as the operator measured it, in the input's unit
    double raw = 0;
    double drift = 0; // of the raw reading while it was taken
};

// From the first half of the readings to the second one.
double driftOf(std::span<const double> readings);
// The reference was set anew, or had not settled: the readings stand for no single value.
bool hasMoved(const ReferencePoint &high, const ReferencePoint &low);
// What speaks against the typed references, as a sentence; empty when nothing does.
QString doubtAbout(const records::VBAiParam &input, float high, float low);

// Whether the inputs of such a panel have a calibration at all.
bool isCalibrated(const records::VBAiPanelParam &panel);

// The input with the constants that lead through both points, unless it has moved at one of them. The failure
// is what the operator is told.
Result<records::VBAiParam> fitted(const records::VBAiPanelParam &panel, records::VBAiParam input,
                                  ReferencePoint high, ReferencePoint low);

} // namespace metrology
