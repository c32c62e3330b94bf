#pragma once

#include "procedure_editor/editing/gridlayout.h"

// How each cell of the grid is edited.
namespace editor {

enum class CellEditor {
    None,
    List,
    Typing,
    // The dialogs.
    Pulse,
    CellBalance,
    SmbRefresh,
    File,
    FraSetup,
    SetPointFormula,
    ScanRate,
    LimitFormula,
    CanLimits,
    CanEnd,
    EndFormula,
    AuxiliaryEnd,
    SmbEnd,
    AuxiliaryReport,
    ReportText,
    Options,
};

CellEditor editorFor(const Steps &steps, CellPlace place);

// Not where a dialog begins with something to choose, or with a table.
bool canBeTypedOver(const Steps &steps, CellPlace place);

// The names that the list of a cell offers, in the order of their codes.
QStringList choicesFor(const Steps &steps, CellPlace place);

// Only the ends of a rest in step 1 can.
bool canBeChannelSafety(const Steps &steps, CellPlace place);
bool isChannelSafety(const Steps &steps, CellPlace place);

} // namespace editor
