/*
 * Prints the values of all channels as a table, over as many pages as they need. The texts are
 * collected before the first page, so every page shows the same state even though pollMeanwhile
 * runs between pages. fitColumns then picks a font and leaves it set on the canvas, and printPages
 * derives the row height from it. Errors travel back as a Result, which printIntermediate logs and
 * turns into an alert.
 */
#include "frontend/status/intermediate/printout.h"

#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/intermediate/rows.h"
#include "printing/printer/printer.h"

#include <QDateTime>

namespace frontend {
namespace {

using namespace printing;

constexpr int margin = printerResolution / 2;
constexpr int largestFont = 9, smallestFont = 4;

using Widths = std::array<int, IntermediateColumn::Count>;

std::vector<QStringList> textsOf(const ChannelModel &channels)
{
    // The captions are row 0, so channel 0 stands in row 1; fitColumns and printPages rely on
    // this.
    std::vector<QStringList> rows = {intermediateCaptions()};
    for (int channel = 0; channel < channels.count(); ++channel) {
        QStringList &texts = rows.emplace_back();
        for (const widgets::Cell &cell : intermediateRow(channels, channel))
            texts << cell.text.trimmed();
    }
    return rows;
}

// Sets the largest font in which the table fits the page.
Widths fitColumns(Canvas &canvas, const std::vector<QStringList> &rows, int room)
{
    QStringList longest = rows.front();
    for (const QStringList &row : rows) {
        for (int column = 0; column < row.size(); ++column)
            longest[column] = row[column].size() > longest[column].size() ? row[column] : longest[column];
    }
    Widths widths{};
    // Tries sizes 9 down to 4 in bold, the style of the captions. Each column gets its longest
    // text plus one text height. At size 4 the widths are returned even if their sum exceeds the
    // room.
    for (canvas.Font = {.Size = largestFont, .Style = fsBold};; --canvas.Font.Size) {
        std::ranges::transform(longest, widths.begin(), [&](const QString &text) {
            return canvas.TextWidth(text) + canvas.TextHeight();
        });
        if (std::reduce(widths.begin(), widths.end()) <= room || canvas.Font.Size == smallestFont)
            return widths;
    }
}

void printRow(Canvas &canvas, const QStringList &texts, const Widths &widths, const QRect &place)
{
    const int padding = canvas.TextHeight() / 3;
    // The step adds the width of the column just printed and then moves on to the next. A column
    // that isn't left-aligned is set to the right: width 600, padding 30 and a text of 200 give an
    // indent of 370.
    for (int column = 0, left = place.left(); column < texts.size(); left += widths[column++]) {
        const int indent = intermediateAlignment(column) == Qt::AlignLeft
                               ? padding
                               : widths[column] - padding - canvas.TextWidth(texts[column]);
        canvas.TextOut({left + indent, place.top() + (place.height() - canvas.TextHeight()) / 2},
                       texts[column]);
    }
    canvas.Line(place.bottomLeft(), place.bottomRight());
}

void printPages(TPrinter &printer, const std::vector<QStringList> &rows)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QString header = QString("System ID; %1   Time: %2  Date: %3")
                               .arg(paths().SystemID, now.toString(u"HH:mm:ss"), now.toString(u"MM/dd/yy"));
    const PaperGeometry paper = printer.paper();
    // Coordinates start at the gutters, so the paper's corner lies at negative values. With a
    // gutter of 100 and a margin of 300 the body begins at 200, which is 300 from the paper's
    // edge.
    const QRect body = QRect({-paper.gutters.left(), -paper.gutters.top()}, paper.size)
                       - QMargins(margin, margin, margin, margin);
    Canvas &canvas = printer.Canvas();
    canvas.Brush.Style = bsClear;
    const Widths widths = fitColumns(canvas, rows, body.width());
    // Must follow fitColumns, as the text height depends on the font chosen there.
    const int pitch = canvas.TextHeight() * 5 / 4;

    // Starts behind the captions, which each page repeats. Without channels the loop doesn't run
    // and no row is printed.
    for (std::size_t next = 1; next < rows.size();) {
        if (next > 1)
            printer.NewPage();
        canvas.Font.Style = fsBold;
        canvas.TextOut(body.topLeft(), header);
        QRect place(body.left(), body.top() + 2 * pitch, std::reduce(widths.begin(), widths.end()), pitch);
        printRow(canvas, rows.front(), widths, place);
        canvas.Font.Style = 0;
        // Prints at least one row per page, so next grows and the outer loop ends even on very
        // small paper. The condition asks whether one more row still fits.
        do {
            place.translate(0, pitch);
            printRow(canvas, rows[next++], widths, place);
        } while (next < rows.size() && place.bottom() + pitch <= body.bottom());
        pollMeanwhile();
    }
}

} // namespace

Result<void> printIntermediateTable(const ChannelModel &channels)
{
    TPrinter &printer = Printer();
    printer.Title = paths().SystemID;
    // A failed start skips the printing and hands its error on. A start that reports false without
    // an error counts as success, with nothing printed.
    return printer.BeginDoc().and_then([&](bool begun) -> Result<void> {
        if (!begun)
            return {};
        printPages(printer, textsOf(channels));
        return printer.EndDoc();
    });
}

void printIntermediate(const ChannelModel &channels, QWidget *parent)
{
    // Cancelling the dialog ends the call quietly. A negative index skips the dialog and goes
    // straight to printing.
    if (Printer().PrinterIndex() >= 0 && !Printer().runPrintDialog(0, parent))
        return;
    if (const Result<void> printed = printIntermediateTable(channels); !printed) {
        qWarning().noquote() << printed.error();
        alert("Printer not found");
    }
}

} // namespace frontend
