/*
 * Looks at pairs and triples of steps where one puts conditions on those beside it. checkCalls
 * deals with sub-routines, waveforms (ZodeZaro) and, on formation systems, chambers, which want a
 * Rest on both sides. checkDeviceIntervals deals with devices that follow each other too soon. The
 * codes overwrite what the marks held, so these checks have to come after those of the single
 * fields.
 */
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// What sub-routines, waveforms and devices need of the steps around them.
namespace editor {
namespace {

using enum StepKind;

bool isTimeBelow(const EndSlot &end, float seconds)
{
    // An end of another kind counts as not too short, and a time of just `seconds` passes.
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
        // One rest is marked at a time. If both last 1 s, the one before gets the code, and the
        // one after gets it once the first is mended.
        const int rest = isTimeBelow(steps[index - 1].Ends[0], shortestRest) ? index - 1 : index + 1;
        if (isTimeBelow(steps[rest].Ends[0], shortestRest))
            steps.marks(rest).EndValueErr[0] = mark::endValue::WaveformRestTooShort;
    }
}

bool endsOnStepTime(const EndSlot &end)
{
    // A formula that mentions STIME in any case is taken to depend on the step's time as well.
    return end.EndType == EndKind::StepTime
           || (end.EndType == EndKind::Function
               && end.EndValue.StringValue.contains(u"STIME", Qt::CaseInsensitive));
}

void checkEndsAroundWaveform(CheckedSteps &steps, int index)
{
    // The rest before a waveform may end on its time and on nothing else, so every further end is
    // marked. The rest after it may have other ends, as long as one of them goes by time. A
    // neighbour that isn't a Rest is left to checkRestsAround.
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
    // On these systems the rest before a waveform may not switch its report off.
    if ((systemSettings().SystemType == systems::standard || isNextGeneration()) && before.StepType == Rest
        && before.Reports[0].RptType == ReportKind::NoReport)
        steps.marks(index - 1).RptTypeErr[0] = mark::report::Illegal;
}

} // namespace

void checkCalls(CheckedSteps &steps)
{
    for (int index = 0; index <= steps.last(); ++index) {
        const StepKind type = steps.type(index);
        if (type != SubRoutine && type != ZodeZaro && !(type == Chamber && isFormationSystem()))
            continue;
        // A next generation system needs no rests around a waveform, though there too it can't be
        // the first step.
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
        // Applies to Chamber, any step, Chamber. A Rest of 20 s between two chambers is marked,
        // one of 30 s isn't, and each slot with too short a time gets its own mark.
        for (int slot = 0; slot < endSlots && steps.type(index - 2) == Chamber; ++slot) {
            if (isTimeBelow(steps[index - 1].Ends[slot], shortestChamberInterval))
                steps.marks(index - 1).EndValueErr[slot] = mark::endValue::ChambersTooClose;
        }
    }
}

} // namespace editor
