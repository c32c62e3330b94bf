#include "engine/base/subsystem.h"

namespace engine::customer {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::customer
