/*
 * Makes the table of numbers behind an impedance chart for one file. tableOf gathers the file's
 * visible series from the plot into one Column per curve, and pointsIn picks the rows from the
 * first of them. The cells are formatted only when asked for, by a function that keeps the columns
 * and the picked points.
 */
#include "datamgmt/impedancechart/impedancechart.h"

namespace datamgmt {
namespace {

constexpr int decimals = 8, decimalsOfFrequency = 4;

QString headOf(ImpedanceCurve curve)
{
    static constexpr const char *names[] = {"Z real", "Z imag",      "Magnitude",
                                            "Phase",  "Capacitance", "Inductance"};
    return names[size_t(curve)];
}

QString unitOf(const ImpedanceYChoice &choice)
{
    const QString unit = nameAndUnit(choice.title).second;
    // Only the two angle units are respelled; any other goes through unchanged.
    return unit == u"[degr]" ? "[Deg]" : unit == u"[rad]" ? "[Rad]" : unit;
}

// One curve of the file. All have the same points.
struct Column {
    std::vector<Series> series;
    // Multiplied with each value of the curve: -1 takes back the turning over in the plot, 1
    // changes nothing.
    double sign;
};

// Where a table row finds its values: the series within a column, and the point within that
// series. It is valid for all columns, as they share their points.
struct Place {
    size_t series, point;
};

std::vector<Place> pointsIn(ShownRange X, const std::vector<Series> &series)
{
    std::vector<Place> points;
    for (size_t i = 0; i < series.size(); ++i) {
        for (size_t point = 0; point < series[i].x->size(); ++point) {
            const double x = (*series[i].x)[point];
            // Both limits belong to the range: from 1 to 10, the values 0.5, 1, 10 and 12 leave
            // the two in the middle. A point whose x is NaN fails the comparisons and is left out
            // too.
            if (x >= X.min && x <= X.max && !std::isnan((*series[i].y)[point]))
                points.push_back({i, point});
        }
    }
    return points;
}

bool isXPerPoint(const TChartSettings &settings)
{
    return isPerPoint(impedanceXChoice(settings.X.Data).quantity);
}

QString selectionOf(const TChartSettings &settings)
{
    // All three texts go into one arg call, so a percent sign in a range can't be mistaken for a
    // place to fill. The second range is named after spectra or frequencies, depending on the X
    // axis.
    return QString("Cycle range: %1; %2: %3; ")
        .arg(settings.XRangeStr, isXPerPoint(settings) ? "Spect. no." : "Freq./Hz", settings.XAddRangeStr);
}

} // namespace

// A row for each point that the chart shows.
ChartTable ImpedanceChartKind::tableOf(const ChartContent &content, const PlotPtr &plot,
                                       const TDataFileRec &file, ShownRange X) const
{
    const TChartSettings &settings = content.settings;
    const auto [XName, XUnit] = nameAndUnit(XDataNames.value(settings.X.Data));
    ChartTable table{
        .names = {"#", XName}, .units = {QString(), XUnit}, .cell = {}, .selection = selectionOf(settings)};
    std::vector<Column> columns;
    std::optional<size_t> curve;
    for (const Series &series : plot->series) {
        const std::optional<SeriesLook> look = lookOf(content, series);
        // Must come before the test for a new curve, so that a series left out here doesn't open a
        // column.
        if (series.file != file.id || !look || !series.records)
            continue;
        // A column begins whenever the curve changes, so the series of one curve must follow each
        // other in the plot. Curves 1, 1, 2 give two columns, the first with two series. The first
        // series kept opens one in any case, as `curve` is still empty, which makes back() below
        // valid.
        if (std::exchange(curve, series.curve) != series.curve) {
            const ImpedanceYChoice &choice = impedanceYChoices()[settings.Y[look->axis].Data];
            table.names << headOf(impedanceCurveOf(file.curves[series.curve]));
            table.units << unitOf(choice);
            // A plot turns the imaginary part over, a table doesn't.
            columns.push_back({{}, choice.YScale < 0 ? -1.0 : 1.0});
        }
        columns.back().series.push_back(series);
    }
    // Without a visible curve there is no front() to ask, and the table has no rows. The points
    // must be found and counted before both lists are moved into the function below.
    std::vector<Place> points = columns.empty() ? std::vector<Place>() : pointsIn(X, columns.front().series);
    table.rowCount = int(points.size());
    const int decimalsOfX = isXPerPoint(settings) ? decimals : decimalsOfFrequency;
    table.cell = [points = std::move(points), columns = std::move(columns), decimalsOfX](int row,
                                                                                         int column) {
        const auto [series, point] = points[row];
        if (column == 0)
            return QString::number(row + 1);
        // X is taken from the first curve, which stands for all of them.
        if (column == 1)
            return tableNumber(columns.front().series[series].x->at(point), decimalsOfX);
        // Number and X come first, so table column 3 is the second curve, columns[1].
        const Column &shown = columns[column - 2];
        return tableNumber(shown.sign * shown.series.at(series).y->at(point), decimals);
    };
    return table;
}

} // namespace datamgmt
