#include "engine/base/subsystem.h"

#include "engine/base/neighbours/exec.h"
#include "engine/exec/supervision/procdata.h"

namespace engine::exec {

Subsystem subsystem()
{
    return {.units = {&procDataUnit()}};
}

} // namespace engine::exec
