#include "engine/base/subsystem.h"

#include "engine/base/neighbours/exec.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/exec/supervision/status/currentcorrection.h"
#include "engine/exec/supervision/status/pulsewatch.h"
#include "engine/exec/supervision/status/waveformrefill.h"

namespace engine::exec {

Subsystem subsystem()
{
    return {.units = {&procDataUnit(), &currentCorrectionUnit(), &pulseWatchUnit()}, .enterCalls = [] {
                neighbours::Exec &calls = neighbours::exec();
                calls.HandleWaveformMarker = HandleWaveformMarker;
                calls.RefillWaveformBuffer = RefillWaveformBuffer;
            }};
}

} // namespace engine::exec
