#include "viewer/core/columns/gridcolumns.h"

#include "viewer/core/columns/units.h"
#include "viewer/core/grid/recordstore.h"

namespace viewer {
namespace {

constexpr int narrowest = 8, widest = 4000;
constexpr int smbWidth = 80, wideSmbWidth = 100, canWidth = 200;
constexpr int wideSmbFields[] = {10, 37}; // from 1

GridColumn columnFor(const TOptionalDataSettings &settings, const CellSize &size)
{
    const bool isTime = settings.Data == entry::TestTime || settings.Data == entry::StepTime;
    GridColumn column{.entry = settings.Data,
                      .heading = settings.Heading,
                      .width = std::clamp(settings.Width, narrowest, widest),
                      .format = settings.Format,
                      .unit = isTime && settings.Units == -1 ? int(StandardUnit) : settings.Units};
    const std::span<const Unit> units = unitsOf(column.entry);
    if (column.unit < 0 || column.unit >= std::ssize(units)) {
        column.blank = !units.empty();
        return column;
    }
    column.factor = units[column.unit].factor;
    column.divisor = units[column.unit].divisor;
    if (column.entry == entry::SpecCapacity && size[column.unit / UnitsPerDivisor] > 0)
        column.divisor = size[column.unit / UnitsPerDivisor];
    if (isTime && column.unit == StandardUnit)
        column.format = column.format.section(u':', -1);
    return column;
}

QStringList headingsOf(const GridColumn &column, const FileFacts &file)
{
    const QString prefix = QStringList{"", "m", "u"}.value(column.unit);
    const QString counting = column.unit == CountDown ? " (Cnt DN)" : "";
    switch (column.entry) {
    case entry::AUX:
        return file.auxHeadings;
    case entry::SMB:
        return file.smbHeadings;
    case entry::CAN:
        return file.canHeadings;
    case entry::WF:
        return {"WF Chg Cap(" + prefix + "AHr)", "WF Dis Cap(" + prefix + "AHr)",
                "WF Chg E(" + prefix + "WHr)", "WF Dis E(" + prefix + "WHr)"};
    case entry::Loop:
        return {"Loop1" + counting, "Loop2" + counting, "Loop3" + counting, "Loop4" + counting};
    default:
        return {column.heading};
    }
}

int widthOf(const GridColumn &column)
{
    if (column.entry == entry::SMB)
        return std::ranges::count(wideSmbFields, column.part + 1) != 0 ? wideSmbWidth : smbWidth;
    return column.entry == entry::CAN ? canWidth : column.width;
}

} // namespace

CellSize sizeInUse(CellSize entered, CellSize ofHeader)
{
    std::ranges::transform(entered, ofHeader, entered.begin(), [](float own, float stored) {
        return own > 0 ? own : stored > 0 ? stored : 0;
    });
    return entered;
}

GridColumns layOutColumns(const ColumnChoice &choice, const FileFacts &file)
{
    GridColumns columns;
    bool signedCurrent = false;
    for (const int index : shownEntries(choice.catalogue)) {
        GridColumn column = columnFor(choice.catalogue[index], choice.size);
        column.signedCurrent = signedCurrent |= index == entry::Current && choice.CurrSigned;
        for (const QString &heading : headingsOf(column, file)) {
            column.heading = heading;
            column.width = widthOf(column);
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
