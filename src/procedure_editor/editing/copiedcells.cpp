/*
 * Copies a block of grid cells into a buffer of partly filled steps and pastes it, perhaps after
 * the procedure has changed. CopyGrid fills one entry per step with the chosen columns; PasteGrid
 * merges the entries, column by column from the left, into working copies of the steps. On the way
 * gotos are translated: those among the copied steps move with them, others are looked up by the
 * step ids noted when copying. The procedure is changed only once the result fits, so a refused
 * paste leaves it untouched.
 */
#include "procedure_editor/editing/copiedcells.h"

#include "procedure_editor/core/files/safetyends.h"
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/values/stepformulas.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/direction.h"
#include "procedure_editor/editing/movedgotos.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/editing/valueforms.h"

#include <ranges>

namespace editor {
namespace {

// Whether the column is one of those that a step has only once.
bool carryHead(const TStepInfo &from, TStepInfo &to, Column column)
{
    switch (column) {
    case Column::Type:
        to.StepType = from.StepType;
        to.MultiLevelPulseStep = from.MultiLevelPulseStep;
        to.ManPulseMode = from.ManPulseMode;
        // Options belong to the type and start empty with a new one. If their column is copied
        // too, it comes later and fills them.
        to.Options = {};
        return true;
    case Column::Mode:
        to.StepMode = from.StepMode;
        return true;
    case Column::ModeValue:
        to.ModeValue = from.ModeValue;
        to.ModeParam = from.ModeParam;
        to.ErrModeValue = from.ErrModeValue;
        to.Misc = from.Misc;
        return true;
    case Column::Options:
        to.Options = from.Options;
        return true;
    case Column::Note:
        to.StepNote = from.StepNote;
        return true;
    default:
        return false;
    }
}

// An empty source cell changes nothing, so pasting it does not erase what the target holds.
void carry(const LimitSlot &from, LimitSlot &to, Column column)
{
    if (column == Column::Limit && from.Limit != LimitKind::None) {
        to.Limit = from.Limit;
    } else if (column == Column::LimitValue && from.LimitParam != noValue) {
        // A value is spread over several fields, so the whole slot is copied. The type belongs to
        // a column of its own and is put back.
        const LimitKind type = to.Limit;
        to = from;
        to.Limit = type;
    }
}

void carry(const EndSlot &from, EndSlot &to, Column column)
{
    // Remembers how the target's value was read before this column is carried. The last test of
    // the function compares against it.
    const ValueForm before = valueFormOf(to);
    if (column == Column::EndType && from.EndType != EndKind::None) {
        to.EndType = from.EndType;
        to.EndTypeStr = from.EndTypeStr;
        to.ChanSafetyEnds = from.ChanSafetyEnds;
    } else if (column == Column::EndOp && from.EndOp != Oper::None) {
        // std::exchange returns the former operator, so the slope gets its sign anew only when the
        // operator really changes.
        if (std::exchange(to.EndOp, from.EndOp) != from.EndOp)
            giveSlopeItsSign(to);
    } else if (column == Column::EndValue && from.EndParam != noValue && to.EndType != EndKind::None
               && valueFormOf(from) == before) {
        to.EndValue = from.EndValue;
        to.ErrEndValue = from.ErrEndValue;
        to.EndParam = from.EndParam;
        to.EndAuxSMB = from.EndAuxSMB;
        to.EndDtime = from.EndDtime;
        if (to.EndOp != from.EndOp)
            giveSlopeItsSign(to);
    } else if (column == Column::Goto && from.EndGoto != noGoto
               && (from.EndGoto < records::maxProcedureSteps || isTrayAction(from.EndGoto))) {
        to.EndGoto = from.EndGoto;
        to.ErrGoto = from.ErrGoto;
        to.aim = from.aim;
        to.isJump = from.isJump;
    }
    // A new type or operator may read the value in another form, and then the old value is
    // cleared. One marked as rejected stays.
    if (valueFormOf(to) != before && to.EndParam != rejectedValue)
        to.clearValue();
}

void carry(const ReportSlot &from, ReportSlot &to, Column column)
{
    // Two report types are alike if their values have the same form. A copied text report is alike
    // only to its own type.
    const bool areAlike = from.RptType == to.RptType
                          || (valueFormOf(from) == valueFormOf(to) && !textReports.contains(from.RptType));
    if (column == Column::ReportType && from.RptType != ReportKind::None) {
        // The old value would be misread under a type that is not alike, so the slot is emptied
        // first, unless its value is a rejected one.
        if (!areAlike && to.RptParam != rejectedValue)
            to = {};
        to.RptType = from.RptType;
    } else if (column == Column::ReportValue && from.RptParam != noValue && to.RptType != ReportKind::None
               && areAlike) {
        const ReportKind type = to.RptType;
        to = from;
        to.RptType = type;
    }
}

void carrySlot(const TStepInfo &from, int fromSlot, TStepInfo &to, int toSlot, Column column)
{
    // Both slots have to exist, so the higher one is tested, for limits, ends and reports
    // separately because their numbers differ. Calling all three is harmless: each carry ignores
    // columns that are not its own. A pulse may use limit slots beyond those shown.
    const int higher = std::max(fromSlot, toSlot);
    if (higher < (pulseSteps.contains(to.StepType) ? limitSlots : shownLimits))
        carry(from.Limits[fromSlot], to.Limits[toSlot], column);
    if (higher < shownEnds)
        carry(from.Ends[fromSlot], to.Ends[toSlot], column);
    if (higher < reportSlots)
        carry(from.Reports[fromSlot], to.Reports[toSlot], column);
}

// For each step of the time of copying, the index that it has now; -1 once it is deleted. In another
// procedure all numbers stay.
std::vector<int> presentIndexes(const CopiedCells &copied, const Procedure &procedure)
{
    std::vector<int> indexes;
    // With the second of three steps deleted, the result is 0, -1, 1.
    for (const QUuid &id : copied.StepIds)
        indexes.push_back(int(procedure.StepIds.indexOf(id)));
    // If not a single id is found, the cells come from another procedure, and the list becomes 0,
    // 1, 2 and so on.
    if (std::ranges::count(indexes, -1) == std::ssize(indexes))
        std::iota(indexes.begin(), indexes.end(), 0);
    return indexes;
}

// As after any deletion, the next step takes the place of one that is gone.
int presentTarget(int target, std::span<const int> present)
{
    // With 0, -1, 1 as present indexes, target 1 moves on to 2 and gives 1, the place where the
    // following step now stands. A target behind the list is returned unchanged.
    while (target < std::ssize(present) && present[target] < 0)
        ++target;
    return target < std::ssize(present) ? present[target] : target;
}

// Whatever leads to a step that was copied with its type means its copy.
bool isCopied(const CopiedCells &copied, int step)
{
    // Without the type column only cells were copied, not steps, so no goto may follow them. With
    // start 3 and two entries, steps 3 and 4 count as copied.
    return copied.CopyColumn == Column::Type && step >= copied.CopyStartStep
           && step < copied.CopyStartStep + std::ssize(copied.CopyBuffer);
}

bool isWholeStep(Column first, int columns)
{
    // Eleven columns from the type on reach the report value and are enough; options and note may
    // be missing.
    return first == Column::Type && int(first) + columns > int(Column::ReportValue);
}

void pasteStep(const CopiedCells &copied, int index, TStepInfo &step, TStepError &errors, CellPlace place,
               std::span<const int> present)
{
    TStepInfo entry = copied.CopyBuffer[index];
    // Gotos that travel with the copy are raised by the distance: from step 2 to step 6 it is 4.
    const int source = copied.CopyStartStep + index, distance = place.step - source;
    for (EndSlot &end : entry.Ends) {
        if (!leadsToAStep(end))
            continue;
        // These two are meant relative to the step itself, so they move along even if the type was
        // not copied.
        const bool leadsToItselfOrNext = end.EndGoto == source || end.EndGoto == source + 1;
        const bool endsTheTest = end.aim == GotoAim::Next || end.aim == GotoAim::End;
        // The way out of the copied steps, to the one behind them, leads out of the copies too.
        const bool leavesThem = !endsTheTest && isCopied(copied, end.EndGoto - 1);
        // With steps 2 and 3 copied to 6 and 7, the distance is 4. A goto 3 becomes 7, and a goto
        // 4 that leaves them becomes 8. A goto 1 stays outside and is looked up among the present
        // indexes.
        end.EndGoto = leadsToItselfOrNext || leavesThem || isCopied(copied, end.EndGoto)
                          ? end.EndGoto + distance
                          : presentTarget(end.EndGoto, present);
        // A goto to some other step may land just behind the copy by chance. The mark keeps it
        // apart from the plain way to the next step.
        end.isJump |= !leadsToItselfOrNext && end.EndGoto == place.step + 1;
    }
    // A whole step replaces the old one instead of being merged with it. As carry skips empty
    // cells, old limits and ends would otherwise remain where the copied step has none.
    if (isWholeStep(copied.CopyColumn, copied.CopyColumnCount)) {
        step = {.StepNote = step.StepNote}; // which may not be copied, and may grade the step before
        errors = {};
    }
    const int first = int(copied.CopyColumn), behind = first + copied.CopyColumnCount;
    const auto isPasted = [&](Column column) { return first <= int(column) && int(column) < behind; };
    // Type and options are kept before carryHead overwrites them, for the comparison of directions
    // below.
    const StepKind type = step.StepType;
    const StepOptions options = step.Options;
    // Goes before carryHead, which writes the mode directly: changeMode would otherwise find the
    // new mode already in place. The same holds for changeLimit and the limits carried further
    // down.
    if (isPasted(Column::Mode))
        changeMode(step, errors, entry.StepMode);
    for (int column = first; column < behind; ++column)
        carryHead(entry, step, Column(column));
    for (int slot = place.slot; isPasted(Column::Limit) && slot < shownLimits; ++slot) {
        if (const LimitKind limit = entry.Limits[slot - place.slot].Limit; limit != LimitKind::None)
            changeLimit(step, errors, slot, limit);
    }
    // As where they are typed, another mode and other limits leave the ends alone: more may be to come.
    TStepInfo before = step;
    // The copy differs from the step only in type and options, so only a change of these can count
    // as a change of direction.
    before.StepType = type;
    before.Options = options;
    leaveOtherDirection(step, errors, before);
    // Columns form the outer loop and run from the left, because carry accepts a value only if
    // type and operator already give the target the same form.
    for (int column = first; column < behind; ++column) {
        for (int slot = place.slot; slot < shownEnds; ++slot) {
            const int from = slot - place.slot;
            const EndKind end = step.Ends[slot].EndType;
            carrySlot(entry, from, step, slot, Column(column));
            // An operator left over from the former type may not suit the new one. If operators
            // are pasted as well, their column follows and sets them.
            if (step.Ends[slot].EndType != end)
                dropOperOfOtherType(step, errors, slot);
            // A new end must lead somewhere, so it starts with the next step. A pasted goto column
            // comes later and replaces this.
            if (step.Ends[slot].EndType != EndKind::None && entry.Ends[from].EndType != EndKind::None
                && step.Ends[slot].EndGoto == noGoto)
                step.Ends[slot].EndGoto = place.step + 1;
        }
    }
    if (isPasted(Column::ModeValue)) {
        // Formulas count steps from 1, indexes count from 0. Number 3 is looked up at present[2];
        // if that step is gone, -1 + 1 gives 0, which the assertion ties to deletedStep.
        static_assert(SetPointFormula::deletedStep == -1 + 1);
        renumberSetStep(step, [&](int number) {
            return isCopied(copied, number - 1)                  ? number + distance
                   : number > 0 && number <= std::ssize(present) ? present[number - 1] + 1
                                                                 : number;
        });
    }
    if (step.StepType == StepKind::None || stepsWithoutOptions.contains(step.StepType))
        step.Options = {};
    // The mark survives only on a rest in the first step. It is cleared elsewhere and never set
    // here.
    for (EndSlot &end : step.Ends)
        end.ChanSafetyEnds &= place.step == 0 && step.StepType == StepKind::Rest;
}

QString mismatchOf(Column copied, Column active)
{
    // Listed in the order of the columns, whose codes serve as indexes. value() gives an empty
    // text for a column behind the list.
    const QStringList names = {"Step Number", "Step Type", "Mode",   "Value", "Limit",
                               "Value",       "End Type",  "OP",     "Value", "Goto",
                               "Report Type", "Value",     "Options"};
    return QString("The copy and paste column selections must match.\nThe copy selection starts on the %1 "
                   "column, \n"
                   "while the paste selection starts on the %2 column.")
        .arg(copied == Column::Mode ? "Mide" : names.value(int(copied)), names.value(int(active)));
}

GotoAim copiedAim(const Steps &steps, CellPlace place)
{
    // A goto that is merely Shown is noted as aiming at a Step. pasteStep needs the aim to tell a
    // way out of the copied steps from an end of the test.
    const GotoAim aim = aimOf(steps, place.step, place.slot);
    return aim == GotoAim::Shown ? GotoAim::Step : aim;
}

// The ends are read from step 0, whichever steps are copied. Each slot is listed once, even if
// several of the copied steps end on it.
std::vector<SafetyEnd> safetyEndsOf(const Steps &steps, int first, int count)
{
    std::vector<SafetyEnd> ends;
    for (int slot = 0; slot < shownEnds; ++slot) {
        const auto endsOnIt = [&](int index) { return endsOnSafetyEnd(steps, index, slot); };
        if (std::ranges::none_of(std::views::iota(first, first + count), endsOnIt))
            continue;
        const EndSlot &end = steps[0].Ends[slot];
        ends.push_back({end.EndType, end.EndOp, textOfEnd(steps, 0, slot)});
    }
    return ends;
}

// Runs carryHead on two blank steps just for its answer, so the list of head columns is kept in
// one place.
bool hasHeadColumn(const CopiedCells &copied)
{
    TStepInfo from, to;
    for (int column = 0; column < copied.CopyColumnCount; ++column) {
        if (carryHead(from, to, Column(int(copied.CopyColumn) + column)))
            return true;
    }
    return false;
}

} // namespace

QRect wholeSteps(const Steps &steps, QRect block)
{
    const GridLayout layout(steps);
    // Two kinds of selection stand for whole steps: one that begins at the step number, and one
    // that runs from the type at least to the limit. Any other block is returned as it is.
    const bool hasNumber = block.left() == int(Column::Step);
    const bool hasHead = block.left() == int(Column::Type) && block.right() >= int(Column::Limit);
    const int first = layout.placeAt(block.top(), Column::Type).step;
    if (first < 0 || !(hasNumber || hasHead))
        return block;
    int last = layout.placeAt(block.bottom(), Column::Type).step;
    // A block that reaches below the last step ends with the step of the last row.
    if (last < 0)
        last = layout.placeAt(layout.rows() - 1, Column::Type).step;
    while (last > first && steps[last].StepType == StepKind::None)
        --last; // the blank line at the bottom would empty the step over which it is pasted
    block.setLeft(int(Column::Type));
    block.setTop(layout.rowOf({first, 0}));
    block.setBottom(layout.rowOf({last, filledRows(steps[last]) - 1}));
    // Only a selection from the number column is widened to the last column; the other keeps its
    // right edge.
    if (hasNumber)
        block.setRight(shownColumns() - 1);
    return block;
}

CopiedCells CopyGrid(const Procedure &procedure, QRect block)
{
    const Steps &steps = procedure.StepInfo;
    const GridLayout layout(steps);
    const CellPlace first = layout.placeAt(block.top(), Column(block.left()));
    CopiedCells copied{.CopyColumn = first.column,
                       .CopyColumnCount = block.width(),
                       .CopyStartStep = first.step,
                       .StepIds = procedure.StepIds};
    for (int row = block.top(); row <= block.bottom(); ++row) {
        QStringList texts;
        for (int column = block.left(); column <= block.right(); ++column) {
            const CellPlace place = layout.placeAt(row, Column(column));
            texts << shownText(steps, place);
            // A row outside the steps still contributes its text, but nothing to the buffer.
            if (!place.isInStep())
                continue;
            const TStepInfo &step = steps[place.step];
            // Rows are visited downwards, so the buffer ends with the current step and back() is
            // its entry. With 4 as first step, a cell of step 6 makes three entries.
            copied.CopyBuffer.resize(place.step - first.step + 1);
            TStepInfo &entry = copied.CopyBuffer.back();
            // In the first step slots count from the top row of the block: copied from slot 2,
            // that slot is stored as 0, and pasteStep adds the slot of the target. Later steps
            // begin at their own slot 0.
            const int slot = place.step == first.step ? place.slot - first.slot : place.slot;
            if (carryHead(step, entry, place.column))
                continue;
            // A value alone does not say how it is to be read. The types and operators go along,
            // even if their columns are not selected, so that carry accepts the value here and can
            // compare the forms when pasting.
            if (place.column == Column::EndValue || place.column == Column::ReportValue) {
                for (const Column formOfValue : {Column::EndType, Column::EndOp, Column::ReportType})
                    carrySlot(step, place.slot, entry, slot, formOfValue);
            }
            carrySlot(step, place.slot, entry, slot, place.column);
            if (place.column == Column::Goto && entry.Ends[slot].EndGoto != noGoto)
                entry.Ends[slot].aim = copiedAim(steps, place);
            // A pulse keeps its low level and its timing in limits that have no cell of their own.
            if (pulseSteps.contains(entry.StepType) && place.column == Column::LimitValue)
                entry.Limits = step.Limits;
        }
        copied.lines << texts.join(u'\t');
    }
    if (isWholeStep(copied.CopyColumn, copied.CopyColumnCount))
        copied.SafetyEnds = safetyEndsOf(steps, copied.CopyStartStep, int(copied.CopyBuffer.size()));
    return copied;
}

Result<void> PasteGrid(Procedure &procedure, CellPlace place, const CopiedCells &copied)
{
    // With nothing to paste, or no step to paste into, this succeeds without a change.
    if (!copied.canBePasted() || !place.isInStep())
        return {};
    // The block of whole steps begins at the type, as wholeSteps moves its left edge there. A
    // paste on the step number therefore means the type in the step's first line.
    if (place.column == Column::Step && copied.CopyColumn == Column::Type)
        place = {place.step, 0, Column::Type};
    if (place.column != copied.CopyColumn)
        return failure(mismatchOf(copied.CopyColumn, place.column));
    // An empty step has no filled slots above the clicked one, so the paste starts at its top.
    if (procedure.StepInfo[place.step].StepType == StepKind::None)
        place.slot = 0;
    if (place.slot > 0 && hasHeadColumn(copied)) {
        return failure("Type, mode, value, options and note of a step stand in its first line. Paste them "
                       "there, or into an empty step.");
    }
    const int count = int(copied.CopyBuffer.size());
    // Three steps pasted at index 5 fill 5, 6 and 7, so the sum of 8 may be at most one more than
    // the highest index.
    if (place.step + count > MaxStepIndex(procedure.StepInfo) + 1)
        return failure("The copied steps reach beyond the last step that a procedure can have.");

    const bool withoutOptions = copied.CopyColumn == Column::Type
                                && int(Column::Type) + copied.CopyColumnCount <= int(Column::Options);
    const std::vector<int> present = presentIndexes(copied, procedure);
    Steps steps = procedure.StepInfo;
    StepErrors errors = procedure.StepError;
    for (int entry = 0; entry < count; ++entry) {
        // Only the first copied step begins at the clicked slot; the following ones start at their
        // top.
        const CellPlace target{place.step + entry, entry == 0 ? place.slot : 0, place.column};
        pasteStep(copied, entry, steps[target.step], errors[target.step], target, present);
        // Comes after pasteStep, so that optionsFor finds the pasted type in place.
        if (withoutOptions)
            steps[target.step].Options = optionsFor(steps, target.step);
    }
    // The function given to map runs only if the steps fit, and only then are the working copies
    // moved into the procedure.
    return checkAllStepsFit(steps).map([&] {
        procedure.StepInfo = std::move(steps);
        procedure.StepError = std::move(errors);
        for (int index = place.step; index < place.step + count; ++index) {
            closeGaps(procedure.StepInfo[index], procedure.StepError[index]);
            pulse::fitVoltageOper(procedure.StepInfo[index]);
        }
    });
}

QStringList missingSafetyEnds(const Procedure &procedure, const CopiedCells &copied)
{
    QStringList missing;
    for (const SafetyEnd &lost : copied.SafetyEnds) {
        // The value is not compared: an end of the same type and operator counts as present even
        // if its limit is another.
        const auto isAlike = [&](const EndSlot &end) {
            return end.ChanSafetyEnds && end.EndType == lost.EndType && end.EndOp == lost.EndOp;
        };
        if (std::ranges::none_of(procedure.StepInfo[0].Ends, isAlike))
            missing << lost.text;
    }
    return missing;
}

} // namespace editor
