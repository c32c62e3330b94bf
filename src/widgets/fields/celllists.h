#pragma once

class QTableView;

namespace widgets {

// A single click opens the editor of a cell that has one.
void editOnClick(QTableView &view);
// Whether a cell's editor is open: a refresh of that cell would take back what stands in it.
bool isBeingEdited(const QTableView &view);

} // namespace widgets
