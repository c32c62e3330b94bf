/*
 * Finds a row of the grid by walking from a given one until a test holds, with no result once the
 * walk leaves the grid. searchFor prepares the typed value, and findRecord then compares it with
 * the records. findChange and findMissingBlock need no value: they look at the text of the
 * starting row or at the neighbouring row, and can walk in both directions.
 */
#include "viewer/core/search/navigation.h"

#include "viewer/core/grid/celltexts.h"
#include "viewer/core/search/comparison.h"

namespace viewer {
namespace {

template<typename Test>
std::optional<qsizetype> firstRow(const Grid &grid, qsizetype row, Direction direction, Test test)
{
    for (; row >= 0 && row < grid.rows.size(); row += direction) {
        if (test(row))
            return row;
    }
    return std::nullopt;
}

double quantityOf(const Record &record, int which, bool signedCurrent)
{
    // The sign of the current follows the grid's setting, so it isn't taken from the field table.
    // Current and voltage are narrowed to single precision before they are compared.
    if (which == field::Current)
        return float(record.current(signedCurrent));
    const double quantity = fieldAt(which).quantityOf(record);
    return which == field::Voltage ? float(quantity) : quantity;
}

} // namespace

Search searchFor(int which, int how, const QString &typed)
{
    Search search{which, how, 0, typed};
    if (fieldAt(which).kind == FieldKind::Time)
        search.value = HmsToMinutes(typed);
    else if (fieldAt(which).kind == FieldKind::Number || fieldAt(which).kind == FieldKind::Code)
        search.value = double(typedInteger(which, typed).value_or(0));
    else
        search.value = typedDecimal(which, typed).value_or(0);
    return search;
}

std::optional<qsizetype> findRecord(const GridPtr &grid, const Search &search, qsizetype from)
{
    const bool signedCurrent = grid->columns.back().signedCurrent;
    const Comparison asked(search.SearchField, search.SearchOp, search.value, grid->columns);
    const auto matches = [&](const Record &record) {
        return search.SearchField == field::Mode
                   ? StepCodeText(record.code) == search.SearchValueStr
                   : asked.holds(quantityOf(record, search.SearchField, signedCurrent));
    };
    // The walk includes the starting row, so going on from a match means passing the row after it.
    // Markers and trace samples are skipped, and a record matches only at its own row.
    return firstRow(*grid, from, Next, [&](qsizetype row) {
        return grid->rows[row].kind == Row::Own && matches(grid->recordAt(row));
    });
}

std::optional<qsizetype> findChange(const GridPtr &grid, int column, qsizetype from, Direction direction)
{
    if (from < 0 || from >= grid->rows.size())
        return std::nullopt;
    CellTexts cells(grid);
    const QString own = cells.at(from, column);
    QString other;
    return firstRow(*grid, from + direction, direction, [&](qsizetype row) {
        // Emptying the string instead of making a new one lets its buffer be reused from row to
        // row.
        other.resize(0);
        cells.append(other, row, column);
        return other != own;
    });
}

std::optional<qsizetype> findMissingBlock(const Grid &grid, qsizetype from, Direction direction)
{
    if (from < 0 || from >= grid.rows.size())
        return std::nullopt;
    return firstRow(grid, from + direction, direction, [&](qsizetype row) {
        // A marker counts only if the row just passed is not one, so the walk stops at the near
        // edge of a block. Starting inside a block skips the rest of it. The neighbour exists
        // because the walk begins one row beyond a valid one.
        return grid.rows[row].kind == Row::Missing && grid.rows[row - direction].kind != Row::Missing;
    });
}

} // namespace viewer
