#pragma once

class QWidget;

namespace editor {

// Lists the procedures and moves the chosen ones to the desktop's trash.
void runDeleteDialog(QWidget *parent);

} // namespace editor
