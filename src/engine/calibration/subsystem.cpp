#include "engine/base/subsystem.h"

#include "engine/calibration/channel/maintenance.h"
#include "engine/calibration/windows/check/checkchannels.h"

namespace engine::calibration {

Subsystem subsystem()
{
    return {.units = {&maintenanceUnit(), &checkChannelsUnit()}};
}

} // namespace engine::calibration
