#pragma once

#include "procedure_editor/core/steps/procedure.h"

#include <QStringList>

namespace editor {

// Checks all steps and leaves the marks in StepError and the totals in ProcError. `CheckedProcName` is the
// file that the procedure has or is about to get. Tells the user of a Pause as first step, which leaves no
// mark, and on a formation system asks about steps with too many ends.
bool HasSyntaxErrors(Procedure &procedure, const QString &CheckedProcName);

// The lines of the message panel for the last check, from the top: the last step comes first.
QStringList syntaxCheckMessages(const Procedure &procedure);

} // namespace editor
