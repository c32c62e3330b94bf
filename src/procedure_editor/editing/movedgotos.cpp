#include "procedure_editor/editing/movedgotos.h"

#include "procedure_editor/check/marks.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/celleditor.h"
#include "procedure_editor/editing/direction.h"

namespace editor {
namespace {

bool isEnd(const Steps &steps, qsizetype step)
{
    return steps[step].StepType == StepKind::End;
}

// A GOTO that the user can't type is that to the next step, and a chamber step always goes on to that.
bool canLeadElsewhere(const Steps &steps, int index, int slot)
{
    return steps[index].StepType != StepKind::Chamber
           && editorFor(steps, {index, slot, Column::Goto}) == CellEditor::Typing;
}

// The cell comes there only if what the step is to keep to, or to end on, has failed.
bool isVoltageBeyondOthers(const TStepInfo &step, int slot)
{
    constexpr auto withoutFixedVoltage = functionSteps | StepKind::Scan;
    const EndSlot &end = step.Ends[slot];
    const auto isBeyond = [&](ValueMarker unit, float voltage) {
        const float value = end.EndValue.Value;
        return unit == end.EndParam
               && ((end.EndOp == Oper::AtLeast && value > voltage)
                   || (end.EndOp == Oper::AtMost && value < voltage));
    };
    const auto isBeyondEnd = [&](const EndSlot &other) {
        return other.EndType == EndKind::Voltage && other.EndOp == end.EndOp
               && isBeyond(other.EndParam, other.EndValue.Value);
    };
    const auto isBeyondLimit = [&](const LimitSlot &limit) {
        return limit.Limit == LimitKind::Voltage && isBeyond(limit.LimitParam, limit.LimitValue);
    };
    if (end.EndType != EndKind::Voltage)
        return false;
    if (std::ranges::any_of(step.Ends, isBeyondEnd))
        return true;
    return !withoutFixedVoltage.contains(step.StepType)
           && (std::ranges::any_of(step.Limits, isBeyondLimit)
               || (step.StepMode == ModeKind::Voltage && isBeyond(step.ModeParam, step.ModeValue.Value)));
}

// A GOTO that an edit may have moved.
struct Way {
    GotoAim aim = GotoAim::Shown;
    bool isMoved = false; // to another step, though nobody has typed its number
};

Way wayAfter(const Procedure &before, int source, const Procedure &procedure, int index, int slot)
{
    const EndSlot &old = before.StepInfo[source].Ends[slot], &end = procedure.StepInfo[index].Ends[slot];
    if (!leadsToAStep(end) || !canLeadElsewhere(procedure.StepInfo, index, slot))
        return {};
    if (!leadsToAStep(old))
        return {end.aim};
    const qsizetype target = before.StepIds.indexOf(procedure.StepIds[end.EndGoto]);
    const bool isMoved = target < 0 || !procedure.StepIds.contains(before.StepIds[old.EndGoto]);
    const bool isTyped = !isMoved && target != old.EndGoto;
    const bool ledToReplaced = end.aim == GotoAim::Step && old.aim == GotoAim::Step;
    if (isTyped || (end.aim != GotoAim::Shown && !ledToReplaced))
        return {end.aim, isMoved};
    const StepKind stoodThere = before.StepInfo[old.EndGoto].StepType;
    const bool isReplaced = !isMoved && stoodThere != StepKind::None && stoodThere != StepKind::End;
    // Perhaps by mistake: nobody has said that this GOTO is to end the test.
    if (isEnd(procedure.StepInfo, end.EndGoto) && (isReplaced || ledToReplaced))
        return {GotoAim::Step, isMoved};
    return {stoodThere == StepKind::End ? aimOf(before.StepInfo, source, slot) : end.aim, isMoved};
}

// Deletions bring steps together, but a GOTO over the deleted ones doesn't just go on.
bool jumpsOverDeleted(const Procedure &before, int source, const Procedure &procedure, int index, int slot)
{
    const EndSlot &old = before.StepInfo[source].Ends[slot], &end = procedure.StepInfo[index].Ends[slot];
    if (end.EndGoto != index + 1 || !leadsToAStep(end))
        return false;
    return end.isJump
           || (leadsToAStep(old) && old.EndGoto != source + 1
               && before.StepIds[old.EndGoto] == procedure.StepIds[end.EndGoto]);
}

// Where saving leaves the "End", or -1 if there is no room for it.
int placeOfEnd(Steps steps)
{
    EndAsLastStep(steps);
    const EndSlot toLast{.EndGoto = ProcedureSteps(steps)};
    return leadsToAStep(toLast) && isEnd(steps, toLast.EndGoto) ? toLast.EndGoto : -1;
}

// Returns whether the GOTO has got another number.
bool followEnd(const Steps &steps, int place, EndSlot &end, Way &way)
{
    const bool ledToStep = end.aim == GotoAim::Step;
    const auto isStepMissing = [&] {
        return isEnd(steps, end.EndGoto) || steps[end.EndGoto].StepType == StepKind::None;
    };
    end.aim = way.aim == GotoAim::Step && isStepMissing() ? GotoAim::Step : GotoAim::Shown;
    if (way.aim != GotoAim::Next && way.aim != GotoAim::End)
        return false;
    way.isMoved = !isEnd(steps, end.EndGoto) && end.EndGoto != place;
    const bool follows = way.isMoved && way.aim == GotoAim::End && !ledToStep && place >= 0;
    if (follows) {
        end.EndGoto = place;
        way.isMoved = false;
    }
    if (!way.isMoved && !isEnd(steps, end.EndGoto))
        end.aim = way.aim; // until the "End" is there
    return follows;
}

// Of several ways to an "End", which just went on to the next step, and which ended the test?
bool justGoesOn(const TStepInfo &step, int index, const EndSlot &end, GotoAim aim)
{
    const bool isOnlyWay = std::ranges::count(step.Ends, end.EndGoto, &EndSlot::EndGoto) == 1;
    return end.EndGoto == index + 1 && !end.ChanSafetyEnds && !end.isJump && aim != GotoAim::End
           && (aim != GotoAim::Next || isOnlyWay || isInOrdinaryCourse(step, end));
}

QString nameOf(int index, int slot)
{
    return QString("Step %1, Row %2").arg(index + 1).arg(slot + 1);
}

} // namespace

GotoAim aimOf(const Steps &steps, int index, int slot)
{
    const EndSlot &end = steps[index].Ends[slot];
    if (!leadsToAStep(end) || !isEnd(steps, end.EndGoto))
        return end.aim;
    const bool isNext = end.EndGoto == index + 1 && !end.ChanSafetyEnds && !end.isJump;
    return isNext && !isVoltageBeyondOthers(steps[index], slot) ? GotoAim::Next : GotoAim::End;
}

QStringList markMovedGotos(const Procedure &before, Procedure &procedure, QStringList *keptAtEnd)
{
    QStringList moved;
    const int place = placeOfEnd(procedure.StepInfo);
    for (int index = 0; index < std::ssize(procedure.StepInfo); ++index) {
        TStepInfo &step = procedure.StepInfo[index];
        const auto source = int(before.StepIds.indexOf(procedure.StepIds[index]));
        std::array<Way, shownEnds> ways;
        for (int slot = 0; source >= 0 && slot < shownEnds; ++slot) {
            EndSlot &end = step.Ends[slot];
            ways[slot] = wayAfter(before, source, procedure, index, slot);
            end.isJump = jumpsOverDeleted(before, source, procedure, index, slot);
            if (followEnd(procedure.StepInfo, place, end, ways[slot]) && keptAtEnd)
                *keptAtEnd << nameOf(index, slot);
        }
        for (int slot = 0; slot < shownEnds; ++slot) {
            const EndSlot &end = step.Ends[slot];
            if (!ways[slot].isMoved || justGoesOn(step, index, end, ways[slot].aim))
                continue;
            procedure.StepError[index].GotoErr[slot] = mark::jump::Moved;
            moved << nameOf(index, slot) + QString(" (now to step %1)").arg(end.EndGoto + 1);
        }
    }
    return moved;
}

} // namespace editor
