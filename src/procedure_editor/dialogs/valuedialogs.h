#pragma once

#include "procedure_editor/editing/gridlayout.h"
#include "procedure_editor/editing/special/auxinput.h"
#include "procedure_editor/editing/special/cellbalance.h"

class QWidget;

// Each shows its dialog, changes its argument on OK and returns whether it did. One for several cells begins
// with the value of the clicked one.
namespace editor {

bool editAuxInput(QWidget *parent, AuxInput &input);
bool editCellBalance(QWidget *parent, CellBalance &balance, CellPlace clicked);
bool editScanRate(QWidget *parent, QString &voltsPerSecond); // an empty one starts from the text last typed

} // namespace editor
