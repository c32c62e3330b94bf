#pragma once

#include "procedure_editor/editing/formation.h"

#include <optional>

class QWidget;

namespace editor {

// The profile's file name; an empty one after "Clear", nothing after "Cancel".
std::optional<QString> pickGradeProfile(QWidget *parent);

bool editTrayAction(QWidget *parent, TrayAction &tray);

} // namespace editor
