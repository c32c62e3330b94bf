#pragma once

#include "procedure_editor/core/steps/procedure.h"

#include <QStringList>

namespace editor {

// A sentence for each voltage end that sends full cells into a charge or empty ones into a discharge, unless
// the procedure's file has it already.
QStringList newDrivingEnds(const Procedure &procedure);

} // namespace editor
