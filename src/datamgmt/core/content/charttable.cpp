/*
 * Turns the drawn series of one data file into a table whose cells become text only when they are
 * asked for. tableOfPoints gathers the columns once and hands them to the table's cell function,
 * which shares the numbers with the plot and keeps them alive. nameAndUnit supplies the headings.
 */
#include "datamgmt/core/content/charttable.h"

#include "datamgmt/core/content/chartkind.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

struct ValueColumn {
    ValuesPtr values;
    QString format;
};

} // namespace

std::pair<QString, QString> nameAndUnit(const QString &title)
{
    // Only the first slash splits: "Specific Capacity/Ah/g" gives the unit "[Ah/g]". Brackets
    // already in the title go, so that they don't stand twice.
    const qsizetype slash = title.indexOf(u'/');
    return slash < 0 ? std::pair(title, QString())
                     : std::pair(title.left(slash),
                                 QString("[%1]").arg(title.mid(slash + 1).remove(u'[').remove(u']')));
}

QString tableNumber(double value, int decimals, int digits)
{
    // NaN and infinity must leave here, as the logarithm below can't be made an int for them.
    if (!std::isfinite(value) || std::abs(value) >= std::pow(10, digits))
        return platform::formatGeneral(value, digits);
    // Digits before the point: 4 for 1234.567, -1 for 0.05. Zero has no logarithm and counts as
    // one digit.
    const int whole = value == 0 ? 1 : int(std::floor(std::log10(std::abs(value)))) + 1;
    const double unit = std::pow(10, std::max(digits - whole, 0));
    // With 6 digits and 4 decimals, 1234.567 is rounded to 1234.57 and filled up with zeros; 0.05
    // has 7 places to spare and isn't rounded first.
    return platform::formatFixed(digits - whole < decimals ? std::round(value * unit) / unit : value,
                                 decimals);
}

ChartTable tableOfPoints(const ChartKind &kind, const ChartContent &content, const PlotPtr &plot,
                         const TDataFileRec &file)
{
    const TChartSettings &settings = content.settings;
    const auto [XName, XUnit] = nameAndUnit(kind.quantityTitle(content, XAxis));
    ChartTable table;
    std::vector<ValueColumn> columns;
    RecordNumbersPtr records;
    const auto addColumn = [&](const QString &name, const QString &unit, ValuesPtr values,
                               const QString &format) {
        table.names << name;
        table.units << unit;
        // The size must be read before `values` is moved away below. The longest column sets the
        // number of rows.
        table.rowCount = std::max(table.rowCount, int(values->size()));
        columns.push_back({std::move(values), format});
    };
    ValuesPtr X;
    for (const Series &series : plot->series) {
        const std::optional<SeriesLook> look = lookOf(content, series);
        if (series.file != file.id || !look)
            continue;
        // Compares the place of the numbers, not their values. Neighbouring series that share an X
        // get one column for it.
        if (series.x != X)
            addColumn(XName, XUnit, X = series.x, "0.0000");
        if (!records)
            records = series.records;
        const int YData = settings.Y[look->axis].Data;
        addColumn(kind.listText(file, series.curve),
                  nameAndUnit(kind.quantityTitle(content, look->axis)).second, series.y,
                  kind.tableFormat(file.curves[series.curve], YData));
    }
    // The number column is in the headings but not in `columns`, hence the `column - 1` below.
    table.names.prepend(records ? "Rec" : "#");
    table.units.prepend(QString());
    table.cell = [columns = std::move(columns), records](int row, int column) {
        if (column == 0)
            return QString::number(!records ? row + 1 : size_t(row) < records->size() ? records->at(row) : 0);
        const ValueColumn &shown = columns[column - 1];
        // Columns shorter than the table end in empty cells, and a NaN is an empty cell too.
        const bool isGap = size_t(row) >= shown.values->size() || std::isnan(shown.values->at(row));
        return isGap ? QString() : platform::formatMask(shown.format, shown.values->at(row));
    };
    return table;
}

} // namespace datamgmt
