/*
 * Builds the table of a cycle chart, with one row per cycle and one column per shown curve of a
 * file. tableOf() takes the rows from the plot's table records through rowsOf(), and the columns
 * from the plot's series. The cell function looks values up on demand: valueIn() matches a row
 * with a series by their record numbers, which must be in ascending order.
 */
#include "datamgmt/cyclechart/cyclechart.h"

namespace datamgmt {
namespace {

QString unitOf(const CycleYChoice &choice)
{
    const QString unit = nameAndUnit(choice.title).second;
    return choice.quantity == CycleQuantity::Arbitrary ? QString()
           : choice.quantity == CycleQuantity::Ratio   ? unit.isEmpty() ? "[]" : unit
           : unit == u"[min]"                          ? "[m]"
           : unit == u"[Bar]"                          ? "[BAR]"
                                                       : unit;
}

std::pair<QString, QString> headOf(const TCurveSettings &curve, const CycleYChoice &choice,
                                   const TChartSettings &settings)
{
    const QString unit = unitOf(choice);
    const CycleCurveInfo &info = infoOf(cycleCurveOf(curve));
    if (!settings.PlotSpecific || !info.specificHeading) {
        const QString heading = info.heading;
        return {curve.Number > 0 ? heading + QString::number(curve.Number) : heading, unit};
    }
    // A specific resistance is a product, as resistance falls when the sample grows: with g as the
    // basis unit, [Ohm] becomes [Ohm*g] but [Ah] becomes [Ah/g].
    const char *const sign = choice.quantity == CycleQuantity::Resistance ? "*" : "/";
    return {info.specificHeading, unit.chopped(1) + sign + basisUnit(settings) + u']'};
}

// As many decimals as the unit needs.
int decimalsOf(double YScale)
{
    // Rounded, so that the factor can be compared with whole numbers: 1.8 becomes 2 and 1/60
    // becomes 0, and both get the 8 decimals of the rest.
    const double scale = std::nearbyint(YScale);
    return scale == 100 ? 3 : scale == 1000 || scale == 3600 ? 4 : 8;
}

struct Row {
    double x;
    quint32 firstRecord, lastRecord; // of its cycle
};

std::vector<Row> rowsOf(const std::vector<TableRecord> &records, ShownRange X)
{
    std::vector<Row> rows;
    std::optional<int> cycle, cycleOfRow;
    quint32 firstRecord = 0;
    for (const TableRecord &record : records) {
        // Noted before records are skipped, so that a row also covers a half that makes none
        // itself. If cycle 5 has records 120 and 180, its row runs from 120 to 180, whether 120
        // made a row or not.
        if (std::exchange(cycle, record.cycle) != record.cycle)
            firstRecord = record.RecNum;
        if (!record.makesRow || record.x < X.min || record.x > X.max)
            continue;
        if (std::exchange(cycleOfRow, record.cycle) == record.cycle)
            rows.pop_back(); // the later half of the cycle completes it
        rows.push_back({record.x, firstRecord, record.RecNum});
    }
    return rows;
}

// 0 in a cycle for which the curve has none.
double valueIn(const Row &row, const Series &series)
{
    const NumberList<quint32> &records = *series.records;
    const auto behind = std::ranges::upper_bound(records, row.lastRecord);
    // Walks back from the last record of the cycle and passes over gaps, whose value is NaN. With
    // records 100, 120, 180 and 240 and a row of 120 to 180, it tries 180, then 120, and stops at
    // 100.
    for (auto record = behind; record != records.begin() && *--record >= row.firstRecord;) {
        if (const double value = series.y->at(size_t(record - records.begin())); !std::isnan(value))
            return value;
    }
    return 0;
}

} // namespace

// A row for each cycle.
ChartTable CycleChartKind::tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                                   ShownRange X) const
{
    struct Column {
        Series series;
        int decimals;
    };
    const TChartSettings &settings = content.settings;
    ChartTable table{.names = {"#", nameAndUnit(XDataNames.value(settings.X.Data)).first},
                     .units = {QString(), nameAndUnit(quantityTitle(content, XAxis)).second},
                     .cell = {},
                     .selection = {}};
    std::vector<Column> columns;
    for (const Series &series : plot->series) {
        const std::optional<SeriesLook> look = lookOf(content, series);
        if (series.file != file.id || !look)
            continue;
        const TCurveSettings &curve = file.curves[series.curve];
        const CycleYChoice &choice = cycleYChoices()[settings.Y[look->axis].Data];
        const auto [name, unit] = headOf(curve, choice, settings);
        table.names << name;
        table.units << unit;
        // Names, units and columns grow together behind the two fixed columns, so that cell finds
        // its series at column - 2.
        columns.push_back({series, decimalsOf(choice.YScale)});
    }
    const auto records = plot->tableRecords.find(file.id);
    std::vector<Row> rows =
        records == plot->tableRecords.end() ? std::vector<Row>() : rowsOf(*records->second, X);
    // Counted before the rows are moved into cell below.
    table.rowCount = int(rows.size());
    const bool countsCycles = cycleXChoice(settings.X.Data).quantity == CycleXQuantity::CycleNumber;
    table.cell = [rows = std::move(rows), columns = std::move(columns), countsCycles](int row, int column) {
        if (column == 0)
            return QString::number(row + 1);
        if (column == 1)
            return countsCycles ? QString::number(rows[row].x, 'f', 0) : tableNumber(rows[row].x, 4);
        const auto &[series, decimals] = columns[column - 2];
        return tableNumber(valueIn(rows[row], series), decimals);
    };
    return table;
}

} // namespace datamgmt
