#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/editing/celleditor.h"

class QWidget;

namespace editor {

// Shows the dialog of the cell and stores its outcome in the step. A value that is refused stays in the cell,
// as if it had been typed there.
Result<void> runCellDialog(QWidget *parent, Procedure &procedure, CellPlace place, CellEditor editor);

} // namespace editor
