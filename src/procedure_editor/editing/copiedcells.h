#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/editing/gridlayout.h"

#include <QRect>

namespace editor {

// Of the channel.
struct SafetyEnd {
    EndKind EndType;
    Oper EndOp;
    QString text;
};

// A block of cells on its way to another place, or to another procedure.
struct CopiedCells {
    std::vector<TStepInfo> CopyBuffer; // an entry for each step; the block's slots of it count from 0
    Column CopyColumn = Column::Step;
    int CopyColumnCount = 0;
    int CopyStartStep = -1;
    QList<QUuid> StepIds;              // of the procedure, as its steps were numbered then
    std::vector<SafetyEnd> SafetyEnds; // on which the copied steps ended; only for whole ones
    QStringList lines;                 // for other programs: the cells of each row, with tabs between them
    QString passedOver; // a text that was copied later, in place of which the user wants these cells

    bool canBePasted() const { return CopyStartStep >= 0; }
};

// What a marked block stands for: a step's number for the whole step, and steps that are marked from their
// type to their limits or beyond for all their lines.
QRect wholeSteps(const Steps &steps, QRect block);

// `block` is in columns and rows of the grid.
CopiedCells CopyGrid(const Procedure &procedure, QRect block);

// Whole steps, from their types to their reports, replace those from `place` on. Of fewer columns, the cells
// that hold something overwrite what stands there. An empty step is filled from its first line; what stands
// only there is refused in a later line of others.
Result<void> PasteGrid(Procedure &procedure, CellPlace place, const CopiedCells &copied);

// Of the channel-safety ends that the copied steps had, those of which step 1 has no like.
QStringList missingSafetyEnds(const Procedure &procedure, const CopiedCells &copied);

} // namespace editor
