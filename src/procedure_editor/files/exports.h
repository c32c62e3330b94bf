#pragma once

#include "platform/result.h"

#include <QStringList>

// Copies of what the grid shows, for other programs. They can't be opened again.
namespace editor {

using GridTexts = QList<QStringList>; // row by row, the header first

Result<void> SaveAsTxt(const QString &FileName, const GridTexts &grid);
Result<void> SaveAsXLS(const QString &FileName, const GridTexts &grid);

} // namespace editor
