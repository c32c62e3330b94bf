/*
 * Writes the series that a chart shows to a file as a table. exportShown() collects the series
 * with their looks and headings, lets the user choose options and a name, then builds the table,
 * checks its size and saves it with a progress display. The options refer to curves by their index
 * in the list from firstOfEachCurve(), so that list must stay as it is between the form and the
 * filtering.
 */
#include "datamgmt/chart/output/exports/exportcommand.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/output/exports/exportform.h"
#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/core/exports/exports.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "platform/files/paths.h"
#include "widgets/windows/longwork.h"

namespace datamgmt {
namespace {

using Cell = sheets::Table::Cell;

struct ShownSeries {
    Series series;
    SeriesLook look;
    QString format;  // of its values, for "Series Format"
    QString heading; // of its column
};

// The legend, which names "Zimag" also where the axis has "-Zimag", and so have the values. One that the user
// has changed stays as it is.
QString headingOf(const QString &legend, const QString &quantity, const QString &fileName)
{
    // With the quantity "-Zimag" and the file "a.dat", the legend "Zimag of a.dat; EIS" becomes
    // "-Zimag of a.dat; EIS". A legend that starts in another way comes back unchanged.
    if (!quantity.startsWith(u'-'))
        return legend;
    const QString own = quantity.sliced(1) + " of " + fileName;
    const bool isOwn = legend == own || legend.startsWith(own + "; "); // with the procedure
    return isOwn ? u'-' + legend : legend;
}

std::vector<ShownSeries> shownSeriesOf(ChartWindow &window)
{
    std::vector<ShownSeries> shown;
    const ChartContent &content = window.content();
    const std::vector<Series> &drawn = window.view().plot()->series;
    const bool hasColorOfEachSpectrum = window.chartKind().type == PlotType::Impedance;
    // Each series is a copy, so setting inLegend doesn't change the plot in view. It must be set
    // before the series goes to lookOf(). A series without a look isn't exported.
    for (Series series : hasColorOfEachSpectrum ? joined(drawn) : drawn) {
        series.inLegend = true; // what continues another series bears its name
        const std::optional<SeriesLook> look = lookOf(content, series);
        if (!look)
            continue;
        const TDataFileRec &file = *content.file(series.file);
        const ChartKind &kind = window.chartKind();
        shown.push_back({series, *look,
                         kind.tableFormat(file.curves[series.curve], content.settings.Y[look->axis].Data),
                         headingOf(look->legend, nameAndUnit(kind.quantityTitle(content, look->axis)).first,
                                   platform::fileNameOf(file.DataFileName))});
    }
    return shown;
}

// A pulse's levels, for one, are series of the same curve. Two curves may have the same name.
bool areOfOneCurve(const ShownSeries &one, const ShownSeries &other)
{
    const auto curveOf = [](const Series &series) {
        return std::tuple(series.file, series.curve, series.part);
    };
    return curveOf(one.series) == curveOf(other.series);
}

std::vector<ShownSeries> firstOfEachCurve(const std::vector<ShownSeries> &shown)
{
    // Keeps the first series of each curve in the order drawn. Curves are told apart by file,
    // curve and part, not by title, so two with the same title both stay.
    std::vector<ShownSeries> curves;
    for (const ShownSeries &each : shown) {
        if (std::ranges::none_of(curves, std::bind_front(areOfOneCurve, each)))
            curves.push_back(each);
    }
    return curves;
}

// Series that share their points' places on X stand side by side behind one column of X.
sheets::Table tableOf(const std::vector<ShownSeries> &shown, const QString &XName, const ExportChoice &choice)
{
    sheets::Table table{.columns = {}, .hasHeader = choice.withHeader};
    // The table has as many rows as its longest column; a shorter one gives empty cells below its
    // end. With columns of 5 and 3 values, rows 3 and 4 of the second are empty. The cells are
    // worked out when asked for, so each function holds what it needs by value.
    const auto addColumn = [&](const QString &name, size_t size, auto cell, const QString &format = {}) {
        table.rowCount = std::max(table.rowCount, size);
        table.columns.push_back(
            {name, [size, cell](size_t row) { return row < size ? Cell(cell(row)) : Cell(); }, format});
    };
    const auto addValues = [&](const QString &name, const ValuesPtr &values, const QString &format) {
        addColumn(
            name, values->size(), [values](size_t row) { return (*values)[row]; },
            choice.inSeriesFormat ? format : QString());
    };
    ValuesPtr X;
    for (const auto &[series, look, format, heading] : shown) {
        const size_t size = series.x->size();
        // Compares the pointers, not the numbers, and only with the series just before. If A and B
        // share their X and C has another, the columns are X, A, B, X, C. Index and Record belong
        // to the X column and stand before it.
        if (series.x != X) {
            if (choice.withIndex)
                addColumn("Index", size, [](size_t row) { return double(row); });
            // A point is known by its record.
            if (choice.withLabels && series.records)
                addColumn("Record", series.records->size(),
                          [records = series.records](size_t row) { return double((*records)[row]); });
            addValues(XName, X = series.x, "0.0000");
        }
        addValues(heading, series.y, format);
        // Unlike the index, the color belongs to the series and so follows each column of values,
        // with the same text in every row.
        if (choice.withColors)
            addColumn("Color", size,
                      [color = printing::toQColor(look.color).name()](size_t) { return color; });
    }
    return table;
}

// A chosen series gives its title, all of them the first data file's name.
QString proposedName(ChartWindow &window, const std::vector<ShownSeries> &chosen, const ExportChoice &choice)
{
    QString name = choice.series                    ? chosen.front().look.legend
                   : window.content().files.empty() ? QString()
                                                    : platform::fileNameOf(window.fileNames().first());
    // A legend may hold characters that file names can't: "E/I" becomes "E_I". An empty name gets
    // no ending either, so the dialog then starts with the folder alone.
    for (QChar &character : name) {
        if (QStringView(u"\\/:*?\"<>|").contains(character))
            character = u'_';
    }
    return name.isEmpty() ? name : name + exportFormats()[size_t(choice.format)].ending;
}

void exportShown(ChartWindow &window)
{
    std::vector<ShownSeries> shown = shownSeriesOf(window);
    const std::vector<ShownSeries> curves = firstOfEachCurve(shown);
    QStringList titles;
    for (const ShownSeries &each : curves)
        titles << each.look.legend;
    const std::optional<ExportChoice> choice = TExportForm(titles, &window).choose();
    if (!choice)
        return;
    // Keeps all the series of the chosen curve, not just the one that gave the title. The proposed
    // name relies on this, as it takes the legend of the first one left.
    if (choice->series)
        std::erase_if(shown, std::not_fn(std::bind_front(areOfOneCurve, curves[*choice->series])));

    QStringList filters;
    for (const ExportFormat &format : exportFormats())
        filters << format.filter;
    // Starts as the format from the form, but the user can still change it in the save dialog.
    // From there on this index counts, not choice->format. The filters must stand in the order of
    // exportFormats() for it to fit.
    int chosenFormat = choice->format;
    const std::optional<QString> path = chooseNameToSave(
        &window, {.title = "Export this chart as Data",
                  .start = window.shell().GeneralSettings.ChartsPath + proposedName(window, shown, *choice),
                  .filters = filters,
                  .endsAsFilter = true,
                  .filterIndex = &chosenFormat});
    if (!path)
        return;
    const ExportFormat &format = exportFormats()[size_t(chosenFormat)];
    const sheets::Table table = tableOf(shown, window.view().titleOf(XAxis), *choice);
    // Checked before anything is written, so a table that the format can't take leaves no file
    // begun.
    if (!orComplain(checkSize(table, format)))
        return;
    const auto saved = widgets::runLongWork(&window, "Exporting " + platform::fileNameOf(*path),
                                            [&](widgets::Progress &progress) {
                                                // The saving code calls this with how far it is;
                                                // false tells it that the user has cancelled.
                                                return format.save(*path, table, [&](double done) {
                                                    progress.done = done;
                                                    return !progress.cancelled;
                                                });
                                            });
    // There are two layers: an empty result of the long work ends the export without a message,
    // while a result that holds an error is told below.
    if (!saved)
        return;
    if (!*saved && format.ending == u".xlsx")
        return tell("Oops, Excel 2010+ is not installed, please use .csv or .xls. format.\n"
                    + saved->error());
    // Both ends must be infinite for the export to count as whole. A range with no lower limit but
    // an upper one of 100 adds the hint to the message.
    const ShownRange part = neededPart(window.content().settings.X, window.view().shownRanges());
    const bool isWhole = std::isinf(part.min) && std::isinf(part.max);
    if (orComplain(*saved))
        platform::ask({.text = QString("Data has been exported.")
                               + (isWhole ? "" : " What lies beyond the chart's X axis may be missing."),
                       .title = "Export Message",
                       .severity = platform::Severity::Information});
}

} // namespace

void exportData(ChartWindow &window)
{
    window.whenComplete("The export", [&window] { exportShown(window); });
}

} // namespace datamgmt
