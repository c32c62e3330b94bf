#include "procedure_editor/editing/movedgotos.h"

#include "procedure_editor/check/marks.h"
#include "procedure_editor/editing/celleditor.h"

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

} // namespace

QStringList markMovedGotos(const Procedure &before, Procedure &procedure)
{
    QStringList moved;
    Steps saved = procedure.StepInfo;
    EndAsLastStep(saved);
    const auto check = [&](int index, int slot, const EndSlot &old) {
        const TStepInfo &step = procedure.StepInfo[index];
        const EndSlot &end = step.Ends[slot];
        if (!leadsToAStep(end) || !canLeadElsewhere(procedure.StepInfo, index, slot))
            return;
        const qsizetype targetBefore = before.StepIds.indexOf(procedure.StepIds[end.EndGoto]);
        const bool ledToEnd = targetBefore >= 0 && isEnd(before.StepInfo, targetBefore);
        // Saving adds the "End" that a pasted step still lacks, but where one was cleared, any step may come.
        const bool leadsToLostEnd =
            end.endedTest ? !isEnd(saved, end.EndGoto) : ledToEnd && !isEnd(procedure.StepInfo, end.EndGoto);
        const bool hasOtherTarget =
            leadsToAStep(old)
            && (targetBefore < 0 || !procedure.StepIds.contains(before.StepIds[old.EndGoto]));
        if (!leadsToLostEnd && !hasOtherTarget)
            return;
        // Of several ways to an "End", which just went on to the next step, and which ended the test?
        const bool mayHaveEnded = (leadsToLostEnd || isEnd(before.StepInfo, old.EndGoto))
                                  && std::ranges::count(step.Ends, end.EndGoto, &EndSlot::EndGoto) > 1;
        if (end.EndGoto == index + 1 && !end.ChanSafetyEnds && !mayHaveEnded)
            return;
        procedure.StepError[index].GotoErr[slot] = mark::jump::Moved;
        moved
            << QString("Step %1, Row %2 (now to step %3)").arg(index + 1).arg(slot + 1).arg(end.EndGoto + 1);
    };
    for (int index = 0; index < std::ssize(procedure.StepInfo); ++index) {
        const qsizetype source = before.StepIds.indexOf(procedure.StepIds[index]);
        for (int slot = 0; source >= 0 && slot < shownEnds; ++slot)
            check(index, slot, before.StepInfo[source].Ends[slot]);
        for (EndSlot &end : procedure.StepInfo[index].Ends)
            end.endedTest = false;
    }
    return moved;
}

} // namespace editor
