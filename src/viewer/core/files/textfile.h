#pragma once

#include "viewer/core/grid/grid.h"
#include "viewer/core/store.h"

namespace viewer {

// Whether the row is printed and saved: one of a record in the range, or of its scope trace.
bool isOutput(const Grid &grid, qsizetype row, const RecordRange &range);

// Refuses the installation's folders and the data file itself.
Result<void> checkTextFilePlace(const QString &path, const QString &dataFile);

// The header lines, the headings and the rows, separated by tabs. `goOn` hears the share that is done; when
// it says no, or anything fails, a file of that name stays as it was.
Result<void> saveTextFile(const QString &path, const HeaderTexts &header, const GridPtr &grid,
                          const RecordRange &range, const std::function<bool(double)> &goOn);

} // namespace viewer
