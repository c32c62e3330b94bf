#include "engine/base/subsystem.h"

namespace engine::calibration {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::calibration
