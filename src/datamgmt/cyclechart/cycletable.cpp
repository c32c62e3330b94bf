#include "datamgmt/cyclechart/cyclechart.h"

namespace datamgmt {
namespace {

using enum CycleCurve;

// How a table heads a curve, and how when the values are specific. Those without the second name are never
// specific.
struct CurveName {
    CycleCurve curve;
    const char *name;
    const char *specificName = nullptr;
};

constexpr CurveName curveNames[] = {
    {CC, "Ch. Cap.", "Ch. S. Cap."},
    {DC, "Dis. Cap.", "Dis. S. Cap."},
    {CE, "Ch. E.", "Ch. S.E."},
    {DE, "Dis. E.", "Dis. S.E."},
    {CV, "Ch. mean V"},
    {DV, "Dis. mean V"},
    {CP, "Ch. mean P", "Ch. mean S.P."},
    {DP, "Dis. mean P", "Dis. mean S.P."},
    {CTT, "Ch. tot. T"},
    {DTT, "Dis. tot. T"},
    {CAT, "Ch. act. T"},
    {DAT, "Dis. act. T"},
    {CV0, "V end of Ch."},
    {DV0, "V end of Dis."},
    {CI0, "I end of Ch.", "S.I end of Ch."},
    {DI0, "I end of Dis.", "S.I end of Dis."},
    {CV1, "V 1st rest Ch."},
    {DV1, "V 1st rest Dis."},
    {CV2, "V last rest Ch."},
    {DV2, "V last rest Dis."},
    {CR1, "R 1st rest Ch.", "S.R 1st rest Ch."},
    {DR1, "R 1st rest Dis.", "S.R 1st rest Dis."},
    {CR2, "R last rest Ch.", "S.R last rest Ch."},
    {DR2, "R last rest Dis.", "S.R last rest Dis."},
    {Dcoef, "Dis coeff."},
    {Deff, "Dis eff."},
    {CFPR, "Ch 1st Pulse R", "Ch 1st Pulse S.R"},
    {DFPR, "Dis 1st Pulse R", "Dis 1st Pulse S.R"},
    {CMPR, "Ch mean Pulse R", "Ch mean Pulse S.R"},
    {DMPR, "Dis mean Pulse R", "Dis mean Pulse S.R"},
    {CLPR, "Ch last Pulse R", "Ch last Pulse S.R"},
    {DLPR, "Dis last Pulse R", "Dis last Pulse S.R"},
    {MCI, "Ch mean I", "Ch. mean S.I"},
    {MDI, "Dis mean I", "Dis mean S.I"},
    {MCR, "Ch mean R", "Ch. mean S.R."},
    {MDR, "Dis mean R", "Dis. mean S.R."},
    {MCS, "Ch m cond", "Ch. m. S.Cond."},
    {MDS, "Dis m cond", "Dis. m. S.Cond."},
    {CF, "Ch m F", "Ch m F"},
    {DF, "Dis m F", "Dis m F"},
    {FDCIR, "1st DCIR", "1st S.DCIR"},
    {MDCIR, "Mean DCIR", "Mean S.DCIR"},
    {LDCIR, "Last DCIR", "Last S.DCIR"},
    {FACIMP, "1st AC imp", "1st S. AC Imp"},
    {MACIMP, "Mean AC imp", "Mean S. AC Imp"},
    {LACIMP, "Last AC imp", "Last S. AC Imp"},
    {Ccoef, "Ch coeff."},
    {Ceff, "Ch eff."},
    {FADR, "Fade rate"},
    {DCRES, "DC resistance"},
};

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
    const auto known = std::ranges::find(curveNames, typeOf(curve), &CurveName::curve);
    if (known == std::end(curveNames))
        return {QString(typeOf(curve) == VARiable ? "VAR%1" : "AUX%1").arg(curve.Number), unit};
    if (!settings.PlotSpecific || !known->specificName)
        return {known->name, unit};
    const char *const sign = choice.quantity == CycleQuantity::Resistance ? "*" : "/";
    return {known->specificName, unit.chopped(1) + sign + basisUnit(settings) + u']'};
}

// As many decimals as the unit needs.
int decimalsOf(double YScale)
{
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
        columns.push_back({series, decimalsOf(choice.YScale)});
    }
    const auto records = plot->tableRecords.find(file.id);
    std::vector<Row> rows =
        records == plot->tableRecords.end() ? std::vector<Row>() : rowsOf(*records->second, X);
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
