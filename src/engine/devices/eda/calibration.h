#pragma once

#include "engine/base/stores/fracalibration.h"
#include "engine/devices/eda/wire.h"

namespace engine::devices::eda {

// Nothing on a tester that has none, or when it can't be read, which is reported.
std::optional<base::TCalInfo> LoadCalibration();

// Takes the admittance of the multiplexer out of the point. One that can't be corrected stays as it is.
void ApplyCalibration(TEDA_Recv &point, const base::TCalInfo &calibration, int MuxChan);

} // namespace engine::devices::eda
