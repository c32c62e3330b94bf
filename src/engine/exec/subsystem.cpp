#include "engine/base/subsystem.h"

#include "engine/base/neighbours/exec.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/exec/supervision/status/currentcorrection.h"

namespace engine::exec {

Subsystem subsystem()
{
    return {.units = {&procDataUnit(), &currentCorrectionUnit()}};
}

} // namespace engine::exec
