#include "engine/base/subsystem.h"

#include "engine/base/neighbours/exec.h"

namespace engine::exec {

Subsystem subsystem()
{
    return {.units = {}};
}

} // namespace engine::exec
