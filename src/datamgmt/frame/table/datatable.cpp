/*
 * Turns a DataTable into text, a Z-Plot file or printed pages. Cells come from the table's `cell`
 * function one at a time, and the caller's list of row numbers decides which rows are put out and
 * in which order. Text files and printouts use the localized form from DataTable::text, whereas
 * the Z-Plot file takes the cells as they are, with a decimal point. Failures are returned as a
 * Result for the caller to report.
 */
#include "datamgmt/frame/table/datatable.h"

#include "datamgmt/core/content/charttable.h"
#include "formats/datafile/headerdata.h"
#include "platform/files/files.h"
#include "platform/files/longfile.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "printing/printer/printer.h"

namespace datamgmt {
namespace {

// Tabs stand between the columns and a line end after the last, so two columns give "a", tab, "b",
// line end. Without columns the line is empty and has no line end.
QString joined(const DataTable &table, const std::function<QString(int column)> &textOf)
{
    QString line;
    for (int column = 0; column < table.names.size(); ++column)
        line += textOf(column) + (column + 1 < table.names.size() ? "\t" : "\r\n");
    return line;
}

// A file may be named after its tester and the test.
QString testNameOf(const QString &path, const QString &SystemID)
{
    const QString name = platform::baseNameOf(path);
    // One character after the tester is dropped as a separator, whatever it is, and something must
    // follow it. For the tester AB, AB_run1 becomes run1, but AB_ stays whole.
    const bool beginsWithTester = !SystemID.isEmpty() && name.startsWith(SystemID, Qt::CaseInsensitive)
                                  && name.size() > SystemID.size() + 1;
    return beginsWithTester ? name.sliced(SystemID.size() + 1) : name;
}

QString headerLines(const DataTable &table)
{
    const datastore::HeaderTexts &header = table.header;
    const std::pair<const char *, QString> lines[] = {{"Name:", header.name},
                                                      {"Channel:", header.channel},
                                                      {"Tester:", header.tester},
                                                      {"Procedure:", header.procedure},
                                                      {"Description:", header.description},
                                                      {"Started:", header.started},
                                                      {"Mass", header.mass},
                                                      {"Area", header.area},
                                                      {"Volume", header.volume},
                                                      {"C Rate", header.cRate},
                                                      {"Ch. max. V:", header.maxV},
                                                      {"DisCh. min. V:", header.minV},
                                                      {"Ch. max. I:", header.maxI},
                                                      {"DisCh. max. I:", header.minI},
                                                      {"Comment:", header.comment}};
    QString text;
    // Both values go into one arg call, so a %1 or %2 typed into a comment isn't taken for a place
    // to fill.
    for (const auto &[caption, value] : lines)
        text += QString("%1\t%2\r\n").arg(caption, value);
    return text + joined(table, [&](int column) { return table.names[column]; })
           + joined(table, [&](int column) { return table.units[column]; });
}

// Within the printer's border, which a PDF file hasn't: there it has the usual one.
QRect printedArea(const printing::PaperGeometry &paper)
{
    // A quarter of an inch, as the resolution counts dots per inch. Only what the printer's own
    // gutter lacks is taken off: with a border of 150, a gutter of 100 costs another 50 and one of
    // 200 costs nothing.
    constexpr int border = printing::printerResolution / 4;
    const QMargins &gutters = paper.gutters;
    const QMargins missing(std::max(border - gutters.left(), 0), std::max(border - gutters.top(), 0),
                           std::max(border - gutters.right(), 0), std::max(border - gutters.bottom(), 0));
    return QRect({}, paper.printableSize()).marginsRemoved(missing);
}

} // namespace

datastore::HeaderTexts tableHeaderOf(const QString &path, const formats::THeaderData &header,
                                     const datastore::CellSize &size)
{
    constexpr int digits = 4;
    // Fills in all texts first; the name and the four limits are then replaced by the table's own
    // forms, so this must come before them.
    datastore::HeaderTexts texts = datastore::headerTextsOf(header, size);
    texts.name = testNameOf(path, header.SystemID);
    texts.maxV = platform::localized(tableNumber(header.MaxV, 2, digits)) + " V";
    texts.minV = platform::localized(tableNumber(header.MinV, 2, digits)) + " V";
    texts.maxI = platform::localized(tableNumber(header.MaxChI, 3, digits)) + " A";
    texts.minI = platform::localized(tableNumber(header.MaxDisChI, 3, digits)) + " A";
    return texts;
}

QString DataTable::text(int row, int column) const
{
    return platform::localized(cell(row, column));
}

QString DataTable::line(int row) const
{
    return joined(*this, [&](int column) { return text(row, column); });
}

Result<void> saveAsText(const DataTable &table, const std::vector<int> &rows, const QString &path,
                        const std::function<bool(double)> &goOn)
{
    // About a million characters. The text is built and handed over in pieces, so that a table of
    // millions of rows is never held as one string. A piece may exceed this by part of its last
    // line.
    constexpr qsizetype pieceSize = 1 << 20;
    // The first piece begins with the header. `text` and `next` live outside the function below,
    // which goes on from them at each call.
    QString text = headerLines(table);
    size_t next = 0;
    return platform::replaceTextInPieces(path, [&]() -> Result<QString> {
        // The extra one keeps the share below 1 while pieces are still asked for, and avoids
        // dividing by zero without rows. With all of 3 rows taken it is 0.75.
        if (!goOn(double(next) / double(rows.size() + 1)))
            return failure("Saving was cancelled.");
        for (; next < rows.size() && text.size() < pieceSize; ++next)
            text += table.line(rows[next]);
        // Hands the piece over and empties `text` for the next one. When no rows are left, the
        // call returns an empty text.
        return std::exchange(text, {});
    });
}

Result<void> saveAsZPlot(const DataTable &spectrum, const std::vector<int> &rows, const QString &path)
{
    // Takes columns 0, 2 and 3, so the table must have at least four.
    const auto lineOf = [](auto textOf) {
        return QString("%1\t%2\t%3\r\n").arg(textOf(0), textOf(2), textOf(3));
    };
    QString text = platform::dateTimeText(spectrum.PlotDateTime.value_or(0)) + "\r\n"
                   + lineOf([&](int column) { return spectrum.names[column]; });
    for (const int row : rows)
        text += lineOf([&](int column) { return spectrum.cell(row, column); });
    return platform::replaceFile(path, platform::toAnsi(text));
}

Result<void> printTable(const DataTable &table, const std::vector<int> &rows)
{
    printing::TPrinter &printer = printing::Printer();
    printer.Title = "Data scope: " + platform::fileNameOf(table.DFName);
    // If beginning fails, and_then passes the failure on and nothing is drawn. A job that hasn't
    // begun without a failure ends quietly as a success.
    return printer.BeginDoc().and_then([&](bool hasBegun) -> Result<void> {
        if (!hasBegun)
            return {};
        constexpr int points = 7, linesAbove = 4;
        printing::Canvas &canvas = printer.Canvas();
        canvas.Brush.Style = printing::bsClear;
        canvas.Font = {.Size = points};
        const QRect area = printedArea(printer.paper());
        const int lineHeight = canvas.TextHeight() * 5 / 4;
        const int width = area.width() / int(table.names.size());
        const int linesOnPage = std::max(area.height() / lineHeight - 1, linesAbove + 1);
        const auto printLine = [&](int line, const std::function<QString(int)> &textOf) {
            for (int column = 0; column < table.names.size(); ++column)
                canvas.TextOut(area.topLeft() + QPoint(column * width, line * lineHeight), textOf(column));
        };
        // Counts as a full page, so that the first row prints the heading.
        int line = linesOnPage;
        for (const int row : rows) {
            if (line == linesOnPage) {
                // The first heading goes on the page that BeginDoc opened. The comparison needs
                // row numbers that don't repeat.
                if (row != rows.front())
                    printer.NewPage();
                canvas.TextOut(area.topLeft(), printer.Title);
                printLine(linesAbove - 2, [&](int column) { return table.title(column); });
                line = linesAbove;
            }
            printLine(line++, [&](int column) { return table.text(row, column); });
        }
        return printer.EndDoc();
    });
}

} // namespace datamgmt
