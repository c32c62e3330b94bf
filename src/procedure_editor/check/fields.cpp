/*
 * Judges each field of one step on its own and writes a code for it into the step's marks, where
 * zero means nothing is wrong. checkFields calls the small functions above it in turn, one for
 * each kind of mark. Most of them take an empty field first, then ask whether anything may stand
 * there at all, and look for the value among the allowed ones last, so a field gets one code, the
 * most basic. A TypeErr that is already set is kept, while the other marks are overwritten. Checks
 * that write into those same marks therefore have to run after this one.
 */
#include "platform/texts/text.h"
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

namespace editor {
namespace {

constexpr ErrorMark fine = 0;

// An empty type is reported before a step number that is too high, and the set of allowed types is
// asked for last because it depends on the position as well as on the other steps.
ErrorMark typeMark(const Steps &steps, int StepNum)
{
    const StepKind type = steps[StepNum].StepType;
    if (type == StepKind::None)
        return mark::type::Missing;
    if (StepNum > MaxStepIndex(steps))
        return mark::type::IllegalNumber;
    return AllowedStepTypes(StepNum, steps).contains(type) ? fine : mark::type::Invalid;
}

ErrorMark modeMark(const TStepInfo &step)
{
    using enum StepKind;
    // These types may leave the mode empty even where AllowedModes offers some. For another type
    // with a non-empty set, an empty mode is Missing.
    constexpr StepKinds withOptionalMode{Rest, ExtChg, ExtDis, SmbCharge};
    const ModeKinds allowed = AllowedModes(step.StepType);
    if (step.StepMode == ModeKind::None)
        return allowed.empty() || withOptionalMode.contains(step.StepType) ? fine : mark::mode::Missing;
    if (allowed.empty())
        return mark::mode::NoneAllowed;
    return allowed.contains(step.StepMode) ? fine : mark::mode::Invalid;
}

ErrorMark modeValueMark(const TStepInfo &step, const QString &CheckedProcName)
{
    const bool hasMode = step.StepMode != ModeKind::None;
    // An External mode needs no value, since the value comes from outside. A step with neither
    // mode nor value is fine too.
    if (step.ModeParam == noValue)
        return !hasMode || step.StepMode == ModeKind::External ? fine : mark::modeValue::Missing;
    if (!hasMode)
        return mark::modeValue::WithoutMode;
    return IsModeValueValid(step, CheckedProcName) ? fine : mark::modeValue::Illegal;
}

ErrorMark limitMark(const TStepInfo &step, int slot)
{
    const LimitKind limit = step.Limits[slot].Limit;
    if (limit == LimitKind::None)
        return fine;
    const LimitKinds allowed = AllowedLimits(step.StepType, step.StepMode, slot);
    if (allowed.empty())
        return mark::limit::NoneAllowed;
    // The two enums are compared by number, so a limit and a mode of the same quantity must keep
    // the same number in both. The test stands before the general one so that the user gets the
    // more exact message.
    if (int(limit) == int(step.StepMode) && step.StepType != StepKind::ZodeZaro)
        return mark::limit::SameAsMode;
    if (!allowed.contains(limit))
        return mark::limit::Invalid;
    // Looks only at the slots after this one, so of two equal limits in slots 0 and 1 the first is
    // marked and the second is not. For the last shown slot the span is empty and nothing is
    // counted.
    const auto later = std::span(step.Limits).first(shownLimits).subspan(slot + 1);
    return std::ranges::count(later, limit, &LimitSlot::Limit) ? mark::limit::Duplicated : fine;
}

ErrorMark limitValueMark(const TStepInfo &step, int slot)
{
    const bool hasLimit = step.Limits[slot].Limit != LimitKind::None;
    if (step.Limits[slot].LimitParam == noValue)
        return hasLimit ? mark::limitValue::Missing : fine;
    if (!hasLimit)
        return mark::limitValue::WithoutLimit;
    return IsLimitValueValid(step, slot) ? fine : mark::limitValue::Illegal;
}

// `allowed` depends on the step and not on the slot, so the caller works it out once for all
// slots.
ErrorMark endMark(const TStepInfo &step, int StepNum, int slot, EndKinds allowed)
{
    constexpr StepKinds endingByThemselves{StepKind::AcImp, StepKind::AcImpC, StepKind::ZodeZaro};
    const EndSlot &end = step.Ends[slot];
    // Only the first slot has to be filled, and not even that one for types that end by themselves
    // or that allow no ends.
    if (end.EndType == EndKind::None)
        return allowed.empty() || endingByThemselves.contains(step.StepType) || slot > 0 ? fine
                                                                                         : mark::end::Missing;
    if (allowed.empty())
        return mark::end::NoneAllowed;
    const bool isOneTooMany = systemSettings().SystemType == systems::type6 && StepNum == 0 && slot > 0;
    // A Can end names its signal in EndTypeStr, and a name of nothing but blanks counts as none.
    const bool lacksSignal = end.EndType == EndKind::Can && platform::trim(end.EndTypeStr).isEmpty();
    return isOneTooMany || lacksSignal || !allowed.contains(end.EndType) ? mark::end::Illegal : fine;
}

ErrorMark operMark(const Steps &steps, int StepNum, int slot)
{
    const EndSlot &end = steps[StepNum].Ends[slot];
    if (end.EndType == EndKind::None)
        return end.EndOp == Oper::None ? fine : mark::oper::WithoutEnd;
    if (end.EndOp == Oper::None)
        return mark::oper::Missing;
    return AllowedEndOpers(steps, StepNum, slot).contains(end.EndOp) ? fine : mark::oper::Invalid;
}

// Goes by the operator and not by the end type. An end with a type but neither operator nor value
// gets oper::Missing from operMark and nothing here, so the user is told of one gap at a time.
ErrorMark endValueMark(const TStepInfo &step, int slot)
{
    const bool hasOper = step.Ends[slot].EndOp != Oper::None;
    if (step.Ends[slot].EndParam == noValue)
        return hasOper ? mark::endValue::Missing : fine;
    if (!hasOper)
        return mark::endValue::WithoutOper;
    return IsEndValueValid(step, slot) ? fine : mark::endValue::Illegal;
}

ErrorMark reportMark(const TStepInfo &step, int StepNum, int slot)
{
    const ReportKind report = step.Reports[slot].RptType;
    // NoReport is a choice of its own, different from an empty slot (None), and the first step may
    // not make it in any slot.
    if (report == ReportKind::NoReport && StepNum == 0)
        return mark::report::NoReportInFirstStep;
    if (report == ReportKind::None)
        return fine;
    const ReportKinds allowed = AllowedReports(step.StepType);
    if (allowed.empty() && report != ReportKind::NoReport)
        return mark::report::NoneAllowed;
    return allowed.contains(report) ? fine : mark::report::Illegal;
}

ErrorMark reportValueMark(const TStepInfo &step, int slot)
{
    const ReportSlot &report = step.Reports[slot];
    const bool hasReport = report.RptType != ReportKind::None;
    // SendEmail is handled as having no value whatever RptParam says, so nothing it holds reaches
    // IsReportValueValid.
    if (report.RptParam == noValue || report.RptType == ReportKind::SendEmail)
        return !hasReport || reportsWithoutValue.contains(report.RptType) ? fine : mark::reportValue::Missing;
    if (!hasReport)
        return mark::reportValue::WithoutReport;
    return IsReportValueValid(step, slot) ? fine : mark::reportValue::Illegal;
}

} // namespace

void checkFields(CheckedSteps &steps, int StepNum, const QString &CheckedProcName)
{
    const TStepInfo &step = steps[StepNum];
    TStepError &marks = steps.marks(StepNum);
    // The loop check may already have put a code here, which says more than typeMark could.
    if (!marks.TypeErr)
        marks.TypeErr = typeMark(steps.all(), StepNum);
    marks.ModeErr = modeMark(step);
    marks.ModeValueErr = modeValueMark(step, CheckedProcName);
    for (int slot = 0; slot < shownLimits; ++slot) {
        // The hidden limits of a pulse step aren't judged as limits. Their slots are skipped, not
        // cleared, so they keep the marks they had.
        if (pulseSteps.contains(step.StepType) && hiddenLimits.contains(step.Limits[slot].Limit))
            continue;
        marks.LimitTypeErr[slot] = limitMark(step, slot);
        marks.LimitValueErr[slot] = limitValueMark(step, slot);
    }
    const EndKinds allowedEnds = AllowedEndTypes(StepNum, step.StepType);
    for (int slot = 0; slot < endSlots; ++slot) {
        marks.EndTypeErr[slot] = endMark(step, StepNum, slot, allowedEnds);
        marks.EndOpErr[slot] = operMark(steps.all(), StepNum, slot);
        marks.EndValueErr[slot] = endValueMark(step, slot);
    }
    for (int slot = 0; slot < reportSlots; ++slot) {
        marks.RptTypeErr[slot] = reportMark(step, StepNum, slot);
        marks.RptValueErr[slot] = reportValueMark(step, slot);
    }
}

} // namespace editor
