#pragma once

#include "viewer/core/grid/grid.h"
#include "viewer/core/search/fields.h"

// The searches through a grid. Each gives the row that it found.
namespace viewer {

struct Search {
    int SearchField = field::RecordNumber;
    int SearchOp = op::Equal;
    double value = 0;
    QString SearchValueStr; // of the field Mode
};
// A value that is no number is 0.
Search searchFor(int field, int op, const QString &typed);
// The first record at or below that row.
std::optional<qsizetype> findRecord(const GridPtr &grid, const Search &search, qsizetype from);

enum Direction { Prior = -1, Next = 1 };

// The nearest row whose text in that column differs from that of `from`.
std::optional<qsizetype> findChange(const GridPtr &grid, int column, qsizetype from, Direction direction);
// The near end of the nearest other block of missing records.
std::optional<qsizetype> findMissingBlock(const Grid &grid, qsizetype from, Direction direction);

} // namespace viewer
