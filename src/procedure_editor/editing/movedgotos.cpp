#include "procedure_editor/editing/movedgotos.h"

#include "procedure_editor/check/marks.h"

namespace editor {
namespace {

bool isEnd(const Procedure &procedure, qsizetype step)
{
    return procedure.StepInfo[step].StepType == StepKind::End;
}

bool leadsToAStep(const EndSlot &end)
{
    return end.EndGoto >= 0 && end.EndGoto < records::maxProcedureSteps && !isTrayAction(end.EndGoto);
}

// Which of them just went on to the next step, and which ended the test?
bool hadSeveralWaysTo(const TStepInfo &step, int target)
{
    return std::ranges::count(step.Ends, target, &EndSlot::EndGoto) > 1;
}

} // namespace

QStringList markMovedGotos(const Procedure &before, Procedure &procedure)
{
    QStringList moved;
    const auto check = [&](const TStepInfo &old, int index, int slot) {
        const EndSlot &end = procedure.StepInfo[index].Ends[slot];
        const int oldTarget = old.Ends[slot].EndGoto;
        if (!leadsToAStep(end) || !leadsToAStep(old.Ends[slot]))
            return;
        const bool ledToEnd = isEnd(before, oldTarget);
        const qsizetype present = procedure.StepIds.indexOf(before.StepIds[oldTarget]);
        const bool isMoved = present < 0 || !before.StepIds.contains(procedure.StepIds[end.EndGoto])
                             || (present == end.EndGoto && ledToEnd && !isEnd(procedure, present));
        const bool justGoesOn = end.EndGoto == index + 1 && !end.ChanSafetyEnds
                                && !(ledToEnd && hadSeveralWaysTo(old, oldTarget));
        if (!isMoved || justGoesOn)
            return;
        procedure.StepError[index].GotoErr[slot] = mark::jump::Moved;
        moved
            << QString("Step %1, Row %2 (now to step %3)").arg(index + 1).arg(slot + 1).arg(end.EndGoto + 1);
    };
    for (int index = 0; index < std::ssize(procedure.StepInfo); ++index) {
        const qsizetype source = before.StepIds.indexOf(procedure.StepIds[index]);
        for (int slot = 0; source >= 0 && slot < endSlots; ++slot)
            check(before.StepInfo[source], index, slot);
    }
    return moved;
}

} // namespace editor
