#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/pulseslots.h"

// What sub-routines, waveforms, devices and pulses need of the steps around them.
namespace editor {
namespace {

using enum StepKind;

bool isTimeBelow(const EndSlot &end, float seconds)
{
    return end.EndType == EndKind::StepTime && end.EndValue.Value < seconds;
}

void checkRestsAround(CheckedSteps &steps, int index)
{
    constexpr float shortestRest = 2; // seconds
    if (steps.type(index - 1) != Rest) {
        steps.marks(index).TypeErr = mark::type::NoRestBefore;
    } else if (steps.type(index + 1) != Rest) {
        steps.marks(index).TypeErr = mark::type::NoRestAfter;
    } else if (steps.type(index) == ZodeZaro) {
        const int rest = isTimeBelow(steps[index - 1].Ends[0], shortestRest) ? index - 1 : index + 1;
        if (isTimeBelow(steps[rest].Ends[0], shortestRest))
            steps.marks(rest).EndValueErr[0] = mark::endValue::WaveformRestTooShort;
    }
}

bool endsOnStepTime(const EndSlot &end)
{
    return end.EndType == EndKind::StepTime
           || (end.EndType == EndKind::Function
               && end.EndValue.StringValue.contains(u"STIME", Qt::CaseInsensitive));
}

void checkEndsAroundWaveform(CheckedSteps &steps, int index)
{
    if (const TStepInfo &before = steps[index - 1]; before.StepType == Rest) {
        auto &marks = steps.marks(index - 1).EndTypeErr;
        if (before.Ends[0].EndType != EndKind::StepTime)
            marks[0] = mark::end::WaveformPreStep;
        for (int slot = 1; slot < endSlots; ++slot) {
            if (before.Ends[slot].EndType != EndKind::None)
                marks[slot] = mark::end::WaveformPreStepSecond;
        }
    }
    if (steps.type(index + 1) == Rest && std::ranges::none_of(steps[index + 1].Ends, endsOnStepTime))
        steps.marks(index + 1).EndTypeErr[0] = mark::end::WaveformPostStep;
}

void checkReportBeforeWaveform(CheckedSteps &steps, int index)
{
    const TStepInfo &before = steps[index - 1];
    if ((systemSettings().SystemType == systems::standard || isNextGeneration()) && before.StepType == Rest
        && before.Reports[0].RptType == ReportKind::NoReport)
        steps.marks(index - 1).RptTypeErr[0] = mark::report::Illegal;
}

bool leadsInto(const TStepInfo &preStep, const TStepInfo &pulseStep, int entry, bool isLevel)
{
    const auto control = std::ranges::find(pulse::controls, pulseStep.StepMode, &pulse::Control::high);
    const bool modeFits = isLevel ? preStep.StepMode == pulseStep.StepMode
                                  : control == pulse::controls.end() || preStep.StepMode == control->plain;
    return modeFits && preStep.StepType == (pulseStep.StepType == PulseCharge ? Charge : Discharge)
           && preStep.Options.StepRange == pulseStep.Options.StepRange
           && preStep.Ends[0].EndType == EndKind::StepTime && preStep.Ends[0].EndGoto == entry;
}

// `entry` is the pulse step itself, or the Do step before its first level.
void checkPulseEntry(CheckedSteps &steps, int index, int entry)
{
    bool isSound = leadsInto(steps[entry - 1], steps[index], entry, entry != index);
    for (int other = 0; other <= steps.last(); ++other) {
        for (int slot = 0; slot < endSlots; ++slot) {
            if (other != entry - 1 && steps[other].Ends[slot].EndGoto == entry) {
                steps.marks(other).GotoErr[slot] = mark::jump::ToPulse;
                isSound = false;
            }
        }
    }
    if (!isSound)
        steps.marks(index).TypeErr = mark::type::BadPulsePreStep;
}

// What the step's row in a file has no room for.
void checkPulseRoom(const TStepInfo &step, TStepError &marks)
{
    for (int slot = 0, formulas = 0; slot < endSlots; ++slot) {
        if (step.Ends[slot].EndType == EndKind::Function && ++formulas > pulse::mostFormulaEnds)
            marks.EndTypeErr[slot] = mark::end::Illegal;
    }
    for (int slot = 0, actions = 0; slot < reportSlots; ++slot) {
        if (pulse::actions.contains(step.Reports[slot].RptType) && ++actions > pulse::mostActions)
            marks.RptTypeErr[slot] = mark::report::Illegal;
    }
}

} // namespace

void checkCalls(CheckedSteps &steps)
{
    for (int index = 0; index <= steps.last(); ++index) {
        const StepKind type = steps.type(index);
        if (type != SubRoutine && type != ZodeZaro && !(type == Chamber && isFormationSystem()))
            continue;
        if (index == 0)
            steps.marks(index).TypeErr = mark::type::FirstStep;
        else if (type != ZodeZaro || !isNextGeneration())
            checkRestsAround(steps, index);
        if (type == ZodeZaro)
            checkReportBeforeWaveform(steps, index);
        if (type == ZodeZaro && !isNextGeneration())
            checkEndsAroundWaveform(steps, index);
    }
}

void checkDeviceIntervals(CheckedSteps &steps)
{
    constexpr float shortestChamberInterval = 30; // seconds
    for (int index = 1; index <= steps.last(); ++index) {
        if (steps.type(index) == CellBalance && steps.type(index - 1) == CellBalance)
            steps.marks(index).TypeErr = mark::type::BalanceAfterBalance;
        if (steps.type(index) != Chamber || index < 2)
            continue;
        if (steps.type(index - 1) == Chamber) {
            steps.marks(index).TypeErr = mark::type::ChamberAfterChamber;
            continue;
        }
        for (int slot = 0; slot < endSlots && steps.type(index - 2) == Chamber; ++slot) {
            if (isTimeBelow(steps[index - 1].Ends[slot], shortestChamberInterval))
                steps.marks(index - 1).EndValueErr[slot] = mark::endValue::ChambersTooClose;
        }
    }
}

void checkPulses(CheckedSteps &steps)
{
    constexpr auto takingNoTime = doSteps | loopSteps | Pause | AdvanceCycle;
    bool amongLevels = false;
    for (int index = 0; index <= steps.last(); ++index) {
        if (pulseSteps.contains(steps.type(index))) {
            const bool followsDo = doSteps.contains(steps.type(index - 1));
            amongLevels |= followsDo && steps[index].Ends[pulse::timeLow].EndType != EndKind::TimeLow;
            if (!amongLevels || followsDo)
                checkPulseEntry(steps, index, amongLevels ? index - 1 : index);
            checkPulseRoom(steps[index], steps.marks(index));
        } else if (amongLevels && loopSteps.contains(steps.type(index))) {
            if (takingNoTime.contains(steps.type(index + 1)))
                steps.marks(index).TypeErr = mark::type::NoTimeAfterPulse;
            amongLevels = false;
        } else if (amongLevels && !isNextGeneration() && steps.type(index) != None) {
            steps.marks(index).TypeErr = mark::type::Invalid; // no board plays it among the levels
        }
    }
}

} // namespace editor
