#include "viewer/core/search/navigation.h"

#include "viewer/core/grid/celltexts.h"

namespace viewer {
namespace {

constexpr double secondsPerMinute = 60;

template<typename Test>
std::optional<qsizetype> firstRow(const Grid &grid, qsizetype row, Direction direction, Test test)
{
    for (; row >= 0 && row < grid.rows.size(); row += direction) {
        if (test(row))
            return row;
    }
    return std::nullopt;
}

bool RecordMatchesFind(const Record &record, const Search &search, bool signedCurrent)
{
    if (search.SearchField == field::Mode)
        return StepCodeText(record.code) == search.SearchValueStr;
    double quantity = fieldAt(search.SearchField).quantityOf(record);
    if (search.SearchField == field::Current)
        quantity = float(record.current(signedCurrent));
    else if (search.SearchField == field::Voltage)
        quantity = float(quantity);
    return compare(quantity, search.SearchOp, search.value, search.SearchField);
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
    const Field &field = fieldAt(search.SearchField);
    const int column = search.SearchOp == op::Equal ? columnOf(grid->columns, field.column) : -1;
    const double value = field.kind == FieldKind::Time ? search.value * secondsPerMinute : search.value;
    CellTexts cells(grid);
    const std::optional<QString> asked = column >= 0 ? cells.exactTextOf(value, column) : std::nullopt;
    QString shown;
    const auto showsValue = [&](qsizetype row) {
        shown.resize(0);
        cells.append(shown, row, column);
        return shown == asked;
    };
    return firstRow(*grid, from, Next, [&](qsizetype row) {
        return grid->rows[row].kind == Row::Own
               && (RecordMatchesFind(grid->recordAt(row), search, signedCurrent)
                   || (asked && showsValue(row)));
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
        return grid.rows[row].kind == Row::Missing && grid.rows[row - direction].kind != Row::Missing;
    });
}

} // namespace viewer
