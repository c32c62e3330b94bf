#include "engine/exec/supervision/status/currentcorrection.h"
#include "engine/exec/supervision/status/pulsewatch.h"
#include "engine/exec/supervision/status/waveformwatch.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/compiler/target.h"
#include "platform/texts/text.h"

namespace engine::exec {
namespace {

namespace StepKind = start::StepKind;

// A hyper-switching board runs a discharge as a charge in range 4.
void correctMode(Pass &pass)
{
    if (pass.status.RF1 == quint8(link::Mode::Charge)
        && link::boardOf(pass.channel).SpecialRange == start::SpecialRange::HyperSwitching
        && records::currentRangeOf(pass.status.MRBstate) == start::fullRangeCode)
        pass.status.RF1 = quint8(link::Mode::Discharge);
}

} // namespace

void correctStatus(Pass &pass)
{
    if (!pass.runsWaveform())
        return;
    correctMode(pass);
    sumWaveformCounters(pass);
}

void finishStatus(Pass &pass)
{
    correctMode(pass);
    switch (pass.data.ActiveStep.StepType) {
    case StepKind::Charge:
    case StepKind::Discharge:
        followMultiLevelPulse(pass);
        correctCurrent(pass);
        break;
    case StepKind::DigitalOutput:
        if (!link::runs(pass.mode)) // the board has stopped the channel here
            break;
        link::switchOutputsInStep(pass.channel, platform::fieldText(pass.data.TestStep.Value));
        pass.OutputsSent = true;
        break;
    case StepKind::BoardWaveform:
        complainOnce(pass, "Old Waveform????");
        break;
    }
}

} // namespace engine::exec
