/*
 * Empties, changes and removes entries of a step along with their error marks. The marks lie in
 * arrays parallel to the limits, ends and reports, so clearing a slot resets its marks, and
 * removing one shifts the arrays together. The Clear functions leave a slot in its place, while
 * the remove functions let later entries move up. Pulse steps are an exception, as their timing
 * slots are emptied but not moved into.
 */
#include "procedure_editor/core/steps/clearing.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/values/valuetexts.h"

namespace editor {
namespace {

// From lists that run side by side.
void removeSlot(int slot, auto &...lists)
{
    ((std::shift_left(lists.begin() + slot, lists.end(), 1), lists.back() = {}), ...);
}

// The timing of a pulse has slots of its own, which nothing else may move into.
bool isPulseTiming(const TStepInfo &step, int slot, int firstOther)
{
    // Slots below `firstOther` belong to the timing. Ends and reports each pass a bound of their
    // own.
    return pulseSteps.contains(step.StepType) && slot < firstOther;
}

// Goes from back to front, so a removal shifts only slots that have been looked at. Of A, none, B,
// none, the last slot is left alone and slot 1 is removed, which gives A, B, none, none.
template<typename Slots, typename Slot, typename Code>
void removeGaps(const Slots &slots, Code Slot::*type, const auto &remove)
{
    bool hasLaterEntry = false;
    for (int slot = int(slots.size()) - 1; slot >= 0; --slot) {
        if (slots[slot].*type != Code::None)
            hasLaterEntry = true;
        else if (hasLaterEntry)
            remove(slot);
    }
}

} // namespace

void ClearStep(TStepInfo &step, TStepError &errors)
{
    // The new step is built in full before it is assigned, so the note can still be read from the
    // old one.
    step = {.StepNote = isFormationSystem() ? step.StepNote : QString()}; // it grades the step before
    errors = {};
}

void ClearMode(TStepInfo &step, TStepError &errors)
{
    // Value, limits and ends go with the mode. The step's type, options, note and reports stay.
    step.StepMode = ModeKind::None;
    errors.ModeErr = 0;
    ClearModeValue(step, errors);
    for (int slot = 0; slot < limitSlots; ++slot)
        ClearLimit(step, errors, slot);
    for (int slot = 0; slot < endSlots; ++slot)
        ClearEnd(step, errors, slot);
}

void ClearModeValue(TStepInfo &step, TStepError &errors)
{
    step.ModeValue = {};
    step.ModeParam = noValue;
    step.ErrModeValue.clear();
    step.Misc.clear();
    errors.ModeValueErr = 0;
}

void ClearLimit(TStepInfo &step, TStepError &errors, int slot)
{
    step.Limits[slot] = {};
    errors.LimitTypeErr[slot] = errors.LimitValueErr[slot] = 0;
}

void ClearLimitValue(TStepInfo &step, TStepError &errors, int slot)
{
    // Only the kind of limit is carried over; the other fields go back to their defaults.
    step.Limits[slot] = {.Limit = step.Limits[slot].Limit};
    errors.LimitValueErr[slot] = 0;
}

void ClearEnd(TStepInfo &step, TStepError &errors, int slot)
{
    step.Ends[slot] = {};
    errors.EndTypeErr[slot] = errors.EndOpErr[slot] = errors.EndValueErr[slot] = errors.GotoErr[slot] = 0;
}

void ClearEndOper(TStepInfo &step, TStepError &errors, int slot)
{
    step.Ends[slot].EndOp = Oper::None;
    errors.EndOpErr[slot] = 0;
    // A value doesn't outlast its operator, so both are cleared together.
    ClearEndValue(step, errors, slot);
}

void ClearEndValue(TStepInfo &step, TStepError &errors, int slot)
{
    step.Ends[slot].clearValue();
    errors.EndValueErr[slot] = 0;
}

void ClearEndGoto(TStepInfo &step, TStepError &errors, int slot)
{
    step.Ends[slot].leadTo(noGoto);
    // Reading a file leaves a goto that is no step number here as text, so it has to go along with
    // the target.
    step.Ends[slot].ErrGoto.clear();
    errors.GotoErr[slot] = 0;
}

void ClearReportValue(TStepInfo &step, TStepError &errors, int slot)
{
    step.Reports[slot] = {.RptType = step.Reports[slot].RptType};
    errors.RptValueErr[slot] = 0;
}

void changeMode(TStepInfo &step, TStepError &errors, ModeKind mode)
{
    constexpr auto withoutQuantity = functionSteps | StepKind::SmbRefresh; // formulas, and always 0
    const ModeKind before = std::exchange(step.StepMode, mode);
    // The value goes only when one mode replaces a different one. A first mode leaves a value that
    // is already there, and so does setting the same mode again. A rejected value stays too, as do
    // those of the step types listed above.
    if (before != mode && before != ModeKind::None && step.ModeParam != rejectedValue
        && !withoutQuantity.contains(step.StepType))
        ClearModeValue(step, errors);
}

void changeLimit(TStepInfo &step, TStepError &errors, int slot, LimitKind limit)
{
    const LimitKind before = std::exchange(step.Limits[slot].Limit, limit);
    // Function steps keep the value when the limit changes, unless they are external; those follow
    // the same rule as other steps.
    const bool hasFormula = functionSteps.contains(step.StepType) && !isExternal(step);
    if (before != limit && before != LimitKind::None && step.Limits[slot].LimitParam != rejectedValue
        && !hasFormula)
        ClearLimitValue(step, errors, slot);
}

void removeLimit(TStepInfo &step, TStepError &errors, int slot)
{
    // Takes the same slot out of all three lists: without slot 1, A, B, C, D becomes A, C, D and
    // an empty last slot. A list left out here would put its marks beside the wrong limits.
    removeSlot(slot, step.Limits, errors.LimitTypeErr, errors.LimitValueErr);
}

void removeEnd(TStepInfo &step, TStepError &errors, int slot)
{
    // Shifting would move the voltage end or a formula into a time's slot, so a time is only
    // emptied.
    if (isPulseTiming(step, slot, pulse::voltageEnd))
        return ClearEnd(step, errors, slot);
    removeSlot(slot, step.Ends, errors.EndTypeErr, errors.EndOpErr, errors.EndValueErr, errors.GotoErr);
}

void removeReport(TStepInfo &step, TStepError &errors, int slot)
{
    // The counts of a pulse keep their slots in the same way, and the actions behind them don't
    // move up.
    if (isPulseTiming(step, slot, pulse::firstAction)) {
        step.Reports[slot] = {};
        errors.RptTypeErr[slot] = errors.RptValueErr[slot] = 0;
        return;
    }
    removeSlot(slot, step.Reports, errors.RptTypeErr, errors.RptValueErr);
}

void closeGaps(TStepInfo &step, TStepError &errors)
{
    // An empty slot in a pulse still keeps its place, so nothing is closed up here.
    if (pulseSteps.contains(step.StepType))
        return;
    removeGaps(step.Limits, &LimitSlot::Limit, [&](int slot) { removeLimit(step, errors, slot); });
    removeGaps(step.Ends, &EndSlot::EndType, [&](int slot) { removeEnd(step, errors, slot); });
    removeGaps(step.Reports, &ReportSlot::RptType, [&](int slot) { removeReport(step, errors, slot); });
}

} // namespace editor
