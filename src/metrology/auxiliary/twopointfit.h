#pragma once

#include "platform/result.h"
#include "records/forward.h"

namespace metrology {

struct ReferencePoint {
    float value = 0; // as the operator measured it, in the input's unit
    double raw = 0;
};

// Whether the inputs of such a panel have a calibration at all.
bool isCalibrated(const records::VBAiPanelParam &panel);

// The input with the constants that lead through both points. The failure is what the operator is told.
Result<records::VBAiParam> fitted(const records::VBAiPanelParam &panel, records::VBAiParam input,
                                  ReferencePoint high, ReferencePoint low);

} // namespace metrology
