#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/editing/gridlayout.h"

// What the user chooses, types or clears in one cell.
namespace editor {

// `name` is one of choicesFor().
Result<void> UpdateComboChange(Procedure &procedure, CellPlace place, const QString &name);

// Stores the end type, operator or value for which the user has no choice; false when there is one.
// "Proceed" always is: with it nobody waits for the chamber's temperature.
bool storeOnlyChoice(Procedure &procedure, CellPlace place);

// A text that is refused stays in its cell, marked. An empty one changes nothing but a note.
Result<void> IsValidEntry(Procedure &procedure, CellPlace place, const QString &typed);

Result<void> ClearCell(Procedure &procedure, CellPlace place);

} // namespace editor
