#include "engine/base/subsystem.h"

namespace engine::devices {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::devices
