#pragma once

#include "procedure_editor/core/steps/procedure.h"

namespace editor {

// Of a GOTO to the "End", whether the step just goes on by it or ends the test.
GotoAim aimOf(const Steps &steps, int index, int slot);

// Leads the GOTOs that ended the test to where "End" stands now, or where saving will add it, and names them
// in `keptAtEnd`. Marks those that no longer lead to the step that they did though nobody has changed them: a
// step was inserted there or deleted, or one of several ways from the step before the "End" may have been
// there to stop the test. `before` is the procedure before that edit. Returns the marked ones, for the user.
QStringList markMovedGotos(const Procedure &before, Procedure &procedure, QStringList *keptAtEnd = nullptr);

} // namespace editor
