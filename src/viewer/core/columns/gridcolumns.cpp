/*
 * Turns the user's column choice into the list of columns for one file. Each shown entry becomes a
 * GridColumn with its unit resolved to factor, divisor and offset, and is then repeated for each
 * part that the file has of it. What a file lacks drops out, but the list never ends up empty.
 */
#include "viewer/core/columns/gridcolumns.h"

namespace viewer {
namespace {

GridColumn columnFor(const TOptionalDataSettings &settings, const CellSize &size)
{
    constexpr int narrowest = 8, widest = 4000;
    const ColumnKind &kind = kindOf(settings.Data);
    GridColumn column{.entry = settings.Data,
                      .heading = settings.Heading,
                      .width = std::clamp(settings.Width, narrowest, widest),
                      .hasChosenWidth = hasChosenWidth(settings),
                      .format = settings.Format,
                      .unit = kind.isTime() && settings.Units == -1 ? int(StandardUnit) : settings.Units};
    // An early return keeps factor and divisor at 1. Only an entry that has units turns blank.
    if (column.unit < 0 || column.unit >= std::ssize(kind.units)) {
        column.blank = !kind.units.empty();
        return column;
    }
    const Unit &unit = kind.units[column.unit];
    column.factor = unit.factor;
    // A size of 0 or less falls back to the unit's own divisor, so nothing is divided by zero.
    column.divisor = unit.perSize >= 0 && size[unit.perSize] > 0 ? size[unit.perSize] : unit.divisor;
    column.offset = unit.offset;
    // Keeps what follows the last colon: "D#:##:#0.00" becomes "#0.00".
    if (kind.isTime() && column.unit == StandardUnit)
        column.format = column.format.section(u':', -1);
    return column;
}

} // namespace

GridColumns layOutColumns(const ColumnChoice &choice, const FileFacts &file)
{
    GridColumns columns;
    bool signedCurrent = false;
    for (const int index : shownEntries(choice.catalogue)) {
        GridColumn column = columnFor(choice.catalogue[index], choice.size);
        // Once set it stays set for all later columns, because values such as power follow the
        // current's sign.
        column.signedCurrent = signedCurrent |= index == entry::Current && choice.CurrSigned;
        const auto partsOf = kindOf(index).partsOf;
        if (!partsOf)
            columns.push_back(column);
        for (const ColumnPart &part : partsOf ? partsOf(column, file) : std::vector<ColumnPart>()) {
            column.heading = part.heading;
            if (part.width > 0) {
                column.width = part.width;
                column.hasChosenWidth = false;
            }
            columns.push_back(column);
            ++column.part;
        }
    }
    if (columns.empty()) // this file has nothing of what was chosen
        columns.push_back(columnFor(choice.catalogue[entry::RecordNum], choice.size));
    return columns;
}

int columnOf(const GridColumns &columns, int index)
{
    const auto found = std::ranges::find(columns, index, &GridColumn::entry);
    return found == columns.end() ? -1 : int(found - columns.begin());
}

} // namespace viewer
