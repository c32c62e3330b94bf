#include "engine/base/subsystem.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/expressions/smbwritequeue.h"
#include "engine/exec/procaccess/openprocedures.h"
#include "engine/exec/supervision/executeall.h"
#include "engine/exec/supervision/executechan.h"
#include "engine/exec/supervision/limits/canlimits.h"
#include "engine/exec/supervision/status/currentcorrection.h"
#include "engine/exec/supervision/status/pulsewatch.h"
#include "engine/exec/supervision/status/waveformrefill.h"
#include "engine/exec/supervision/status/waveformwatch.h"
#include "engine/exec/supervision/stepload.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/exec/userlibs/scanlibraries.h"
#include "engine/exec/userlibs/services.h"
#include "engine/exec/userlibs/steplibrary.h"

namespace engine::exec {
namespace {

constexpr int currentAdjustPlace = 393;

void enterCalls()
{
    neighbours::Exec &calls = neighbours::exec();
    calls.InitProcDataArray = InitProcDataArray;
    calls.ClearProcData = ClearProcData;
    calls.ExecuteChan = ExecuteChan;
    calls.superviseChan = superviseChan;
    calls.ExecuteAll = ExecuteAll;
    calls.timeInLibraries = timeInLibraries;
    calls.MarkSmbDataReady = MarkSmbDataReady;
    calls.HandleWaveformMarker = HandleWaveformMarker;
    calls.RefillWaveformBuffer = RefillWaveformBuffer;
    calls.activeStepType = [](int channel) { return procData(channel).ActiveStep.StepType; };
    calls.leaveWaveform = leaveWaveform;
    calls.refreshWaveformLimits = RefreshCanWaveformLimits;
    calls.hasItem = hasItem;
    calls.canFollow = canFollow;
    calls.missingLibrary = missingLibrary;
    calls.variableFlags = [](int) { return base::arrays().globalFlags; };
    calls.LoadCurrentAdjustSettings = [] { base::guarded(currentAdjustPlace, LoadCurrentAdjustSettings); };
    calls.noteTestTakenUp = noteTestTakenUp;
    calls.noteChannelReset = noteChannelReset;
    calls.noteChannelReloaded = noteChannelReloaded;
    calls.TestStartEvent = TestStartEvent;
    calls.TestSuspendEvent = TestSuspendEvent;
    calls.TestResumeEvent = TestResumeEvent;
}

} // namespace

Subsystem subsystem()
{
    return {.units =
                {
                    &compiledTextsUnit(),
                    &procDataUnit(),
                    &currentCorrectionUnit(),
                    &pulseWatchUnit(),
                    &executeAllUnit(),
                    &smbWriteQueueUnit(),
                    &libraryServicesUnit(),
                    &stepLibrariesUnit(),
                    &scanLibrariesUnit(),
                    &openProceduresUnit(),
                },
            .enterCalls = enterCalls};
}

} // namespace engine::exec
