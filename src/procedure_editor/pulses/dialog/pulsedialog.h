#pragma once

#include "procedure_editor/core/steps/procedure.h"

#include <functional>
#include <optional>

class QWidget;

namespace editor {

// Lets the user change the options of a level ("4NNN"); nothing after Cancel.
using PulseOptionsEditor = std::function<std::optional<QString>(QWidget *parent, const QString &options)>;

// Shows the pulse dialog for a pulse step, or for the Do, a level or the Loop of a multi-level pulse.
// True when it changed the procedure.
bool editPulse(QWidget *parent, Procedure &procedure, int ActiveStep, const PulseOptionsEditor &editOptions);

} // namespace editor
