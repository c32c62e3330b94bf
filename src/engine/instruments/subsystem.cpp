#include "engine/base/subsystem.h"

namespace engine::instruments {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::instruments
