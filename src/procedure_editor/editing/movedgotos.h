#pragma once

#include "procedure_editor/core/steps/procedure.h"

namespace editor {

// Marks the GOTOs that no longer lead to the step that they did though nobody has changed them: a step was
// inserted there or deleted, or is no longer the "End", to which pasted steps may lead too. `before` is the
// procedure before that edit. Returns which ones these are, for the user.
QStringList markMovedGotos(const Procedure &before, Procedure &procedure);

} // namespace editor
