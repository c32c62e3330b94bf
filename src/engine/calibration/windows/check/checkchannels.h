#pragma once

#include "engine/base/unit.h"

// CheckChanDLL and CheckChanDLLVisible are exports.
namespace engine::calibration {

Unit &checkChannelsUnit();

} // namespace engine::calibration
