/*
 * Prints a start sheet as a table of plain text, with a heading and column titles on the first
 * page and one line for each row. printSheet opens the print job, has the pages drawn and ends the
 * job; if no job was begun, it returns without an error.
 */
#include "engine/dialogs/starts/sheetprint.h"

#include "engine/base/state/shared.h"
#include "printing/printer/printer.h"

namespace engine::dialogs {
namespace {

using printing::Printer;

constexpr int linesPerPage = 50, headingLine = 2, titlesLine = 4, firstRowLine = 6;

void printPages(const StartSheet &sheet, const QString &heading)
{
    const int columns = int(sheet.columns.size());
    // A tenth of the page stays free on either side: a width of 5000 with 8 columns gives margins
    // of 500 and columns of 500.
    const int margin = Printer().PageWidth() / 10;
    const int columnWidth = (Printer().PageWidth() - 2 * margin) / columns;
    const int lineHeight = Printer().PageHeight() / linesPerPage;
    const auto put = [&](int line, int column, const QString &text) {
        Printer().Canvas().TextOut({margin + column * columnWidth, line % linesPerPage * lineHeight}, text);
    };

    Printer().Canvas().Font = {.Size = 8};
    put(headingLine, 0, heading);
    for (int column = 0; column < columns; ++column)
        put(titlesLine, column, sheet.columns[column].title);
    for (int row = 0; row < std::ssize(sheet.rows); ++row) {
        const int line = firstRowLine + row;
        if (line % linesPerPage == 0)
            Printer().NewPage();
        for (int column = 0; column < columns; ++column)
            put(line, column, sheet.cell(row, column));
    }
}

} // namespace

Result<void> printSheet(const StartSheet &sheet, const QString &heading)
{
    Printer().Title = "Trevik System " + base::shared().paths.SystemID;
    return Printer().BeginDoc().and_then([&](bool begun) -> Result<void> {
        if (!begun)
            return {};
        printPages(sheet, heading);
        return Printer().EndDoc();
    });
}

} // namespace engine::dialogs
