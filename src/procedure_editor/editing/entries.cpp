/*
 * Carries out what is chosen, typed or cleared in one cell, writing to the step and its error
 * marks together. A chosen name enters through UpdateComboChange, which passes a step type on,
 * leaves modes and limits to chooseQuantity and settles reports and ends itself. Typed text enters
 * through IsValidEntry; parse stores it in the step and returns a Verdict, from which the cell's
 * mark is set. Numbers lost by a change of mode or limit wait in clearedNumbers, under the step's
 * id, until chooseQuantity brings them back or ClearCell drops them.
 */
#include "procedure_editor/editing/entries.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/editing/celleditor.h"
#include "procedure_editor/editing/direction.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/editing/valueforms.h"

namespace editor {
namespace {

// The only operator that it allows comes with an end, and one that it doesn't allow goes.
void completeEndType(Procedure &procedure, CellPlace place)
{
    EndSlot &end = procedure.StepInfo[place.step].Ends[place.slot];
    // The set is worked out from the step as it stands, so the new end type must be stored before
    // this call.
    const Opers allowed = AllowedEndOpers(procedure.StepInfo, place.step, place.slot);
    const auto opers = allowed.members();
    if (end.EndType != EndKind::Can)
        end.EndTypeStr.clear();
    // A step time gets its operator without a look at the allowed set.
    if (end.EndType == EndKind::StepTime)
        end.EndOp = Oper::Equal;
    else if (end.EndType != EndKind::None && opers.size() == 1)
        end.EndOp = opers.front();
    else if (end.EndOp != Oper::None && !allowed.contains(end.EndOp))
        ClearEndOper(procedure.StepInfo[place.step], procedure.StepError[place.step], place.slot);
}

// Another mode or limit clears the number; whoever mistook it and chooses the old one again has that back.
void chooseQuantity(Procedure &procedure, CellPlace place, const QString &name)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    TStepError &errors = procedure.StepError[place.step];
    // The id finds the step's old numbers even after an insertion or deletion has given it another
    // index.
    TStepInfo &cleared = procedure.clearedNumbers[procedure.StepIds[place.step]];
    // Numbers kept under another step type must not come back in this one.
    if (cleared.StepType != step.StepType)
        cleared = {.StepType = step.StepType};
    if (place.column == Column::Limit) {
        LimitSlot &limit = step.Limits[place.slot], &old = cleared.Limits[place.slot];
        // A copy, because `limit` is a reference into the step and changeLimit() overwrites what
        // it refers to.
        const LimitSlot before = limit;
        changeLimit(step, errors, place.slot, LimitIndex(name));
        // Say a voltage limit of 4.2 is changed to current by mistake: its number goes, so `old`
        // takes the 4.2. Choosing voltage again finds no number in the current limit and the same
        // kind in `old`, and the 4.2 returns. Had a current been typed in between, that would have
        // replaced the 4.2 in `old`.
        if (before.Limit == LimitKind::None) // a new one
            old = {};
        else if (limit.LimitParam == noValue && before.LimitParam != noValue)
            old = before;
        else if (limit.LimitParam == noValue && old.Limit == limit.Limit)
            limit = old;
        return;
    }
    // Copies the mode's three fields alone: `cleared` also holds the old limits, which assigning a
    // whole step would overwrite.
    const auto carryMode = [](const TStepInfo &from, TStepInfo &to) {
        to.StepMode = from.StepMode;
        to.ModeValue = from.ModeValue;
        to.ModeParam = from.ModeParam;
    };
    const TStepInfo before = step;
    changeMode(step, errors, ModeIndex(name));
    // The same three cases as for a limit: a first mode forgets the old number, a lost number is
    // kept, and a mode chosen again gets its own back.
    if (before.StepMode == ModeKind::None)
        carryMode({}, cleared);
    else if (step.ModeParam == noValue && before.ModeParam != noValue)
        carryMode(before, cleared);
    else if (step.ModeParam == noValue && cleared.StepMode == step.StepMode)
        carryMode(cleared, step);
}

// `mark` refers into the procedure's StepError, so a verdict must be used before the steps are
// changed. `isClear` is a success unless a resistance was refused for its wording.
struct Verdict {
    bool accepted;
    ErrorMark &mark;
    QString subject;
    Result<void> isClear = {};
};

// The number may have a formula behind it.
Result<void> checkOhms(bool areMeant, const QString &text)
{
    // Of "a|b" the part "a" is checked, without the tilde sign, as neither belongs to the number.
    const QString number = text.section(u'|', 0, 0).remove(QChar(tildeValue));
    return areMeant ? platform::checkIsClear(number, "ohms") : Result<void>();
}

Verdict parseModeValue(const QString &text, TStepInfo &step, TStepError &errors)
{
    using enum ModeKind;
    // Parsing may already have stored the number when the check of the ohms fails, so the refusal
    // has to come after it.
    const bool accepted = ParseModeValue(text, step);
    const Result<void> isClear =
        checkOhms(step.StepMode == Resistance || step.StepMode == ResistanceHigh, text);
    if (!isClear)
        RefuseModeValue(text, step);
    return {accepted && isClear, errors.ModeValueErr, ModeNames(step.StepMode), isClear};
}

Verdict parseLimitValue(const QString &text, TStepInfo &step, int slot, TStepError &errors)
{
    const LimitKind type = step.Limits[slot].Limit;
    // A value without a limit type isn't parsed at all and counts as refused.
    const bool accepted = type != LimitKind::None && ParseLimitValue(text, step, slot);
    const Result<void> isClear =
        checkOhms(type == LimitKind::Resistance || type == LimitKind::ResistanceLow, text);
    if (!isClear)
        RefuseLimitValue(text, step, slot);
    return {accepted && isClear, errors.LimitValueErr[slot], LimitNames(type), isClear};
}

// Empty for a cell that takes no typed value, such as a mode value below the first row; the caller
// then leaves the step and its marks alone.
std::optional<Verdict> parse(Procedure &procedure, CellPlace place, const QString &text)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    TStepError &errors = procedure.StepError[place.step];
    const int slot = place.slot;
    if (place.column == Column::ModeValue && slot == 0)
        return parseModeValue(text, step, errors);
    if (place.column == Column::LimitValue && slot < shownLimits)
        return parseLimitValue(text, step, slot, errors);
    if (place.column == Column::EndValue) {
        return Verdict{ParseEndValue(text, step, slot), errors.EndValueErr[slot],
                       EndTypeNames(step.Ends[slot].EndType)};
    }
    if (place.column == Column::Goto) {
        const int highestNumber = MaxStepIndex(procedure.StepInfo);
        return Verdict{ParseGoto(text, step, slot, highestNumber), errors.GotoErr[slot], "Goto"};
    }
    if (place.column == Column::ReportValue && slot < reportSlots) {
        return Verdict{ParseReportValue(text, step, slot), errors.RptValueErr[slot],
                       ReportNames(step.Reports[slot].RptType)};
    }
    return {};
}

} // namespace

Result<void> UpdateComboChange(Procedure &procedure, CellPlace place, const QString &name)
{
    // The choice of a step type is the one that can fail here; the others end in success.
    if (place.column == Column::Type)
        return setStepType(procedure, place.step, StepTypeIndex(name));
    TStepInfo &step = procedure.StepInfo[place.step];
    TStepError &errors = procedure.StepError[place.step];
    // The value of the old type, where the new one can't show it, must not pass the check for one.
    const auto showsNothing = [&](Column column) {
        return shownText(procedure.StepInfo, {place.step, place.slot, column}).isEmpty();
    };
    if (place.column == Column::Mode || place.column == Column::Limit) {
        chooseQuantity(procedure, place, name);
    } else if (place.column == Column::ReportType) {
        ReportSlot &report = step.Reports[place.slot];
        const ValueForm before = valueFormOf(report);
        report.RptType = ReportIndex(name);
        // The same digits would mean something else in another form. Types in textReports count as
        // misread even if the form stays.
        const bool isMisread = valueFormOf(report) != before || textReports.contains(report.RptType);
        // A rejected text survives a change of form, so that it can still be corrected, but not a
        // type whose value cell shows nothing.
        if ((isMisread && report.RptParam != rejectedValue) || showsNothing(Column::ReportValue))
            ClearReportValue(step, errors, place.slot);
    } else {
        EndSlot &end = step.Ends[place.slot];
        const ValueForm before = valueFormOf(end);
        if (place.column == Column::EndType) {
            end.EndType = EndTypeIndex(name);
            // Settles the operator before the forms are compared below, so that the comparison
            // sees the type and operator that will stay.
            completeEndType(procedure, place);
            dropOperOfOtherType(step, errors, place.slot);
        } else {
            // Whatever column wasn't handled above is taken for the operator, so callers must pass
            // columns with a list.
            end.EndOp = EndOperIndex(name);
            giveSlopeItsSign(end);
        }
        // Goes on to the next step by default. EndGoto counts from 0: a new end in step 3, index
        // 2, gets 3, which is step 4.
        if (end.EndGoto == noGoto)
            end.EndGoto = place.step + 1;
        const bool isMisread = valueFormOf(end) != before;
        if ((isMisread && end.EndParam != rejectedValue) || showsNothing(Column::EndValue))
            ClearEndValue(step, errors, place.slot);
        // Has to follow the clearing, which would wipe the value stored here. For a value cell
        // storeOnlyChoice() doesn't call back, so the two functions can't go round in circles.
        storeOnlyChoice(procedure, {place.step, place.slot, Column::EndValue});
    }
    return {};
}

bool storeOnlyChoice(Procedure &procedure, CellPlace place)
{
    if (!place.isInStep())
        return false;
    TStepInfo &step = procedure.StepInfo[place.step];
    if (place.column == Column::EndValue && step.Ends[place.slot].EndType == EndKind::Proceed) {
        // ParseEndValue() isn't given the marks, so an old one has to be removed here.
        procedure.StepError[place.step].EndValueErr[place.slot] = 0;
        return ParseEndValue({}, step, place.slot);
    }
    if ((place.column != Column::EndType && place.column != Column::EndOp)
        || editorFor(procedure.StepInfo, place) != CellEditor::List)
        return false;
    const QStringList names = choicesFor(procedure.StepInfo, place);
    if (names.size() != 1 || names.front() == EndTypeNames(EndKind::Proceed))
        return false;
    // A choice that the cell shows already counts as stored; choosing it again would run the
    // clearing of values for nothing.
    return names.front() == shownText(procedure.StepInfo, place)
           || UpdateComboChange(procedure, place, names.front()).has_value();
}

Result<void> IsValidEntry(Procedure &procedure, CellPlace place, const QString &typed)
{
    const QString text = platform::trim(typed);
    // Stored even when empty, which is how a note is deleted; other cells keep their value then.
    if (place.column == Column::Note)
        procedure.StepInfo[place.step].StepNote = text;
    const std::optional<Verdict> verdict = text.isEmpty() ? std::nullopt : parse(procedure, place, text);
    if (!verdict)
        return {};
    // Written for accepted texts too, which takes away the mark of an earlier refusal.
    verdict->mark = !verdict->accepted;
    // A refused resistance brings its own message, which replaces the general one below.
    if (verdict->accepted || !verdict->isClear)
        return verdict->isClear;
    // Counted from 1: a bad mode value in the first step is reported as step 1, column 4, row 1.
    return failure(QString("[Error]: Value in step %1 (Column: %2, Row: %3) is not a valid for %4")
                       .arg(place.step + 1)
                       .arg(int(place.column) + 1)
                       .arg(place.slot + 1)
                       .arg(verdict->subject));
}

Result<void> ClearCell(Procedure &procedure, CellPlace place)
{
    // `rows` is the number of slots that the column has; a place below them is skipped.
    struct Clearing {
        Column column;
        int rows;
        void (*clear)(TStepInfo &, TStepError &, int slot);
    };
    constexpr Clearing clearings[] = {{Column::Limit, shownLimits, removeLimit},
                                      {Column::LimitValue, shownLimits, ClearLimitValue},
                                      {Column::EndType, endSlots, removeEnd},
                                      {Column::EndOp, endSlots, ClearEndOper},
                                      {Column::EndValue, endSlots, ClearEndValue},
                                      {Column::Goto, endSlots, ClearEndGoto},
                                      {Column::ReportType, reportSlots, removeReport},
                                      {Column::ReportValue, reportSlots, ClearReportValue}};

    TStepInfo &step = procedure.StepInfo[place.step];
    TStepError &errors = procedure.StepError[place.step];
    if (place.column == Column::Step)
        return failure("Step Number cannot be cleared.");
    if (pulseSteps.contains(step.StepType)
        && (place.column == Column::Limit || place.column == Column::LimitValue))
        return {}; // the cells are empty, and the limits hold the low level and the timing
    // Relies on the order of the columns: type, mode and limit with their values come up to here.
    // The whole entry goes, so clearing a limit also forgets the old mode number.
    if (place.column <= Column::LimitValue)
        procedure.clearedNumbers.remove(procedure.StepIds[place.step]); // nothing is to come back now
    if (place.column == Column::Type)
        ClearStep(step, errors);
    if (place.column == Column::Mode)
        ClearMode(step, errors);
    if (place.column == Column::ModeValue)
        ClearModeValue(step, errors);
    for (const Clearing &clearing : clearings) {
        if (clearing.column == place.column && place.slot < clearing.rows)
            clearing.clear(step, errors, place.slot);
    }
    return {};
}

} // namespace editor
