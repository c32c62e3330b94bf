/*
 * Holds the steps of a procedure against fixed limits. checkEndCounts and checkShortSteps write
 * marks into the slots at fault, while countBoardEntries leaves the steps untouched and returns
 * totals, with flags for those above the capacity of the configured board. None of the three
 * relies on the others having run.
 */
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/ends.h"

// How much a step, and a control board, can hold and work through.
namespace editor {
namespace {

void checkShortStep(const TStepInfo &step, TStepError &marks)
{
    constexpr float shortStep = 0.0015f, shortestStep = 0.0005f; // seconds
    constexpr int mostEnds = 2;
    // Ends count up to the first empty slot; whatever stands behind it is not looked at.
    const std::span ends(step.Ends.begin(), std::ranges::find(step.Ends, EndKind::None, &EndSlot::EndType));
    const auto time = std::ranges::find_if(ends, [](const EndSlot &end) {
        return end.EndType == EndKind::StepTime && end.EndValue.Value < shortStep;
    });
    if (time == ends.end())
        return;
    // 0.0004 s is too short whatever else the step holds, so that is its one mark. 0.001 s is
    // allowed, but then the limits on ends and reports below apply.
    if (time->EndValue.Value < shortestStep) {
        marks.EndTypeErr[size_t(time - ends.begin())] = mark::end::StepTooShort;
        return;
    }
    if (ends.size() > mostEnds)
        marks.EndTypeErr[mostEnds] = mark::end::ShortStepTooMany;
    else if (time + 1 != ends.end())
        marks.EndTypeErr[mostEnds] = mark::end::ShortTimeNotLast;
    // A short step may have one report at most, and that must be of the step time.
    if (const ReportKind first = step.Reports[0].RptType;
        first != ReportKind::None && first != ReportKind::StepTime)
        marks.RptTypeErr[0] = mark::report::ShortStepType;
    if (step.Reports[1].RptType != ReportKind::None)
        marks.RptTypeErr[1] = mark::report::ShortStepSecond;
}

} // namespace

void checkEndCounts(CheckedSteps &steps)
{
    // The safety ends of step 0 count in all steps. If shownEnds were 6 and there were 2 of them,
    // the fifth used slot of a step would be the first one marked.
    const auto safetyEnds = std::ranges::count(steps[0].Ends, true, &EndSlot::ChanSafetyEnds);
    for (int index = 0; index <= steps.last(); ++index) {
        auto count = safetyEnds;
        for (int slot = 0; slot < endSlots; ++slot) {
            count += steps[index].Ends[slot].EndType != EndKind::None;
            if (count > shownEnds)
                steps.marks(index).EndTypeErr[slot] = mark::end::TooMany;
        }
    }
}

BoardCapacity capacityOfBoard(int CtrlBoardType)
{
    // No int exceeds this value, so boards without a limit need no special case when the totals
    // are compared.
    constexpr int unlimited = std::numeric_limits<int>::max();
    if (CtrlBoardType == R821)
        return {.ends = 2048, .reports = 2048};
    return CtrlBoardType == R836 ? BoardCapacity{.ends = 300, .reports = 200}
                                 : BoardCapacity{unlimited, unlimited};
}

// Entries are counted as they are written: a step adds its slots once, however often a loop may
// repeat it.
TProcErrors countBoardEntries(const CheckedSteps &steps)
{
    using enum ReportKind;
    constexpr auto boardReports =
        ReportKinds::range(StepTime, WattHour) | ReportKinds{NoReport, LoopCount, TestTime};
    TProcErrors totals;
    for (int index = 0; index <= steps.last(); ++index) {
        for (const EndSlot &end : steps[index].Ends)
            totals.TotalEndCount += boardEnds.contains(end.EndType);
        for (const ReportSlot &report : steps[index].Reports)
            totals.TotalRepCount += boardReports.contains(report.RptType);
    }
    const BoardCapacity capacity = capacityOfBoard(systemSettings().CtrlBoardType);
    // These are flags, not limits. Reaching the capacity is allowed: on an R836 board 300 ends
    // pass and 301 set the flag.
    totals.MaxEndCount = totals.TotalEndCount > capacity.ends;
    totals.MaxRepCount = totals.TotalRepCount > capacity.reports;
    return totals;
}

void checkShortSteps(CheckedSteps &steps)
{
    for (int index = 0; index <= steps.last(); ++index)
        checkShortStep(steps[index], steps.marks(index));
}

} // namespace editor
