#include "engine/base/subsystem.h"

namespace engine::remote {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::remote
