/*
 * Builds the table that goes with a time chart. tableOf() groups the plotted series of one file
 * into columns, takes their heads from the axis settings and the curve type, and lets rowsOf()
 * choose the records within the visible X range. No cell text is made in advance: the table gets a
 * function that looks up and formats a value when asked. That function takes the value from the
 * list of all records where there is one, and otherwise searches the curve's lines with valueAt().
 */
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/timechart.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

using enum TimeCurve;

// Indexed by the `part` of a series. A part below 0 means the whole curve and must not be used as
// an index here.
constexpr const char *electrodes[] = {"Tot. ", "An. ", "Ca. "};

struct Head {
    QString name, unit;
};

// Opens the unit's closing bracket to put the basis in: with a basis of "g", "[Ah]" becomes
// "[Ah/g]". The unit therefore has to end with its bracket.
Head specific(const Head &head, const TChartSettings &settings)
{
    return {"S. " + head.name, head.unit.chopped(1) + u'/' + basisUnit(settings) + u']'};
}

Head headOfX(const TChartSettings &settings)
{
    const TimeXChoice &choice = timeXChoice(settings.X.Data);
    const auto [name, unit] = nameAndUnit(choice.title);
    if (choice.quantity == TimeXQuantity::Cycle)
        return {QString(), QString("[%1]").arg(choice.title)};
    const bool isSpecific =
        choice.quantity == TimeXQuantity::Capacity || choice.quantity == TimeXQuantity::Energy;
    return settings.PlotSpecific && isSpecific ? specific({name, unit}, settings) : Head{name, unit};
}

// The order of the cases matters: an arbitrary quantity is named by its designation alone, a
// numbered curve becomes for example "AUX3", and only then does the electrode or the specific form
// count.
Head headOf(const TCurveSettings &curve, int part, const TChartSettings &settings)
{
    const TimeCurve type = TimeCurve(curve.CurveType);
    const TimeYChoice choice = timeYChoices()[settings.Y[curve.Yaxis].Data];
    const QString unit = type == EVH ? "[% rel. hum.]"
                         : QLatin1StringView(choice.title) == u"Pressure/Bar"
                             ? "[BAR]"
                             : nameAndUnit(choice.title).second;
    if (choice.quantity == TimeQuantity::Arbitrary)
        return {curve.AddDesignation, {}};
    if (curve.Number > 0)
        return {QString("AUX%1").arg(curve.Number), unit};
    const QString name = infoOf(type).heading;
    if (part >= 0)
        return {electrodes[part] + name, unit};
    const bool isSpecific = type == I || type == CC || type == E;
    return settings.PlotSpecific && isSpecific ? specific({name, unit}, settings) : Head{name, unit};
}

// All lines of one curve, or of one of its electrodes.
struct Column {
    // These must have their records in ascending order, as valueAt() searches them by halves.
    std::vector<Series> lines;
    QString format;
    bool isPotential = false; // of the electrode, not the curve's value
    ValuesPtr all = {};       // at each record's place, where the lines hide some
};

// The value at a record, on whichever line it lies.
std::optional<double> valueAt(const Column &column, quint32 RecNum)
{
    for (const Series &line : column.lines) {
        const NumberList<quint32> &records = *line.records;
        const NumberList<double> &values = column.isPotential ? *line.potentials : *line.y;
        const auto behind = std::ranges::upper_bound(records, RecNum);
        // Walks back over all points with this number until one has a value. In records 5, 7, 7, 8
        // a search for 7 starts behind the second 7; if that one is NaN, as in a gap, the first 7
        // is tried.
        for (auto record = behind; record != records.begin() && *--record == RecNum;) {
            if (const double value = values[size_t(record - records.begin())]; !std::isnan(value))
                return value;
        }
    }
    return std::nullopt;
}

// The differential voltage stands beside the differential capacity.
size_t placeOf(size_t curve)
{
    // Works on the index in the file's list of curves, which has to agree with the order of
    // TimeCurve here.
    return curve == size_t(DV) ? size_t(DC) : curve;
}

// Those in sight. A gap bears the number of the point before it.
std::vector<quint32> rowsOf(const RecordPlaces &places, ShownRange X)
{
    std::vector<quint32> rows;
    quint32 last = 0;
    for (size_t i = 0; i < places.records->size(); ++i) {
        const double x = places.x->at(i);
        const quint32 RecNum = places.records->at(i);
        // The exchange stands first so that `last` also follows points out of sight. Numbers 4, 4,
        // 5 give the places 0 and 2. A NaN on X fails both comparisons and makes no row.
        if (std::exchange(last, RecNum) != RecNum && x >= X.min && x <= X.max)
            rows.push_back(quint32(i));
    }
    return rows;
}

} // namespace

// A row for each record.
ChartTable TimeChartKind::tableOf(const ChartContent &content, const PlotPtr &plot, const TDataFileRec &file,
                                  ShownRange X) const
{
    const TChartSettings &settings = content.settings;
    // The curve's own index follows its place in the key, so two curves with the same place still
    // get separate columns.
    std::map<std::tuple<size_t, size_t, int>, std::vector<Series>> curves; // in their order
    for (const Series &series : plot->series) {
        if (series.file == file.id && lookOf(content, series) && series.records
            && infoOf(TimeCurve(file.curves[series.curve].CurveType)).curve != FPV
            && infoOf(TimeCurve(file.curves[series.curve].CurveType)).curve != FPI)
            curves[{placeOf(series.curve), series.curve, series.part}].push_back(series);
    }
    const Head headX = headOfX(settings);
    ChartTable table{
        .names = {"Rec", headX.name}, .units = {QString(), headX.unit}, .cell = {}, .selection = {}};
    const auto known = plot->recordPlaces.find(file.id);
    const RecordPlaces places = known == plot->recordPlaces.end() ? RecordPlaces() : known->second;
    std::vector<Column> columns;
    for (const auto &[place, lines] : curves) {
        const TCurveSettings &curve = file.curves[lines.front().curve];
        const int part = lines.front().part;
        // An electrode's potential gets a column of its own, just ahead of the value's.
        if (lines.front().potentials) {
            table.names << electrodes[part] + QString("Voltage");
            table.units << "[V]";
            columns.push_back({lines, "0.0000", true});
        }
        const Head head = headOf(curve, part, settings);
        table.names << head.name;
        table.units << head.unit;
        columns.push_back({lines, tableFormat(curve, settings.Y[curve.Yaxis].Data)});
        // Goes to the value's column, which was added last; a potential column keeps to its lines.
        if (const auto all = places.values.find(lines.front().curve); all != places.values.end())
            columns.back().all = all->second;
    }
    // Without places for this file the table has its heads but no rows.
    if (!places.x)
        return table;
    std::vector<quint32> rows = rowsOf(places, X);
    table.rowCount = int(rows.size());
    // Owns its rows and columns, so the table can still be asked after this call has returned.
    table.cell = [rows = std::move(rows), columns = std::move(columns), places](int row, int column) {
        const size_t place = rows[size_t(row)];
        const quint32 RecNum = places.records->at(place);
        if (column == 0)
            return QString::number(RecNum);
        if (column == 1)
            return platform::formatMask(u"0.0000", places.x->at(place));
        // The first two columns are the record number and X.
        const Column &shown = columns[size_t(column - 2)];
        const std::optional<double> value = shown.all ? shown.all->at(place) : valueAt(shown, RecNum);
        return value ? platform::formatMask(shown.format, *value) : QString();
    };
    return table;
}

} // namespace datamgmt
