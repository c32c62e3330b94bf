/*
 * Lays out a statistics grid as landscape pages for the print preview. printGrid makes a Printout,
 * which sets up the print object, writes the header lines and then the grid in one or two passes
 * of writeColumns. Each pass repeats the legends at the left and lets automatic paging spread its
 * rows over the pages. Quit is called only if no pass was cancelled. Printout holds references to
 * the report and its grid, so both must outlive it, and the grid must not be null.
 */
#include "datamgmt/statistics/frame/gridreport.h"

#include "datamgmt/frame/boxes.h"
#include "platform/files/paths.h"
#include "printing/printobject.h"
#include "widgets/windows/longwork.h"

namespace datamgmt {

using namespace printing;

namespace {

// Inches.
constexpr double left = 0.5, right = 10.5, top = 0.5, bottom = 8;
constexpr double titleWidth = 1, numberWidth = 0.45, captionWidth = 0.6, padding = 0.07;
constexpr int mostColumns = 21; // of a page
constexpr int textSize = 6;     // points
constexpr TColor titleShading = 0xEBEBEB, headerShading = 0xE6FFFF, footerShading = 0xFFFFE6;

class Printout
{
public:
    Printout(const GridReport &report, QWidget *parent)
        : m_report(report), m_grid(*report.grid), Prn(parent), m_parent(parent)
    {
        Prn.Title = report.title;
        Prn.StartPercent = P4_Eighty;
        Prn.Preview = true;
        Prn.UseMarginOffset = false;
        Prn.PrintPageNumbers = true;
    }

    void print()
    {
        Prn.GetPrinterSpecs();
        Prn.SetOrientation(poLandscape);
        if (!Prn.Start())
            return tell("Could not initialize print object. Printing aborted.");
        Prn.SetMeasure(mtInches);
        Prn.SetTransparent(true);
        Prn.SetAutoPaging(true);
        setUpPages();
        Prn.SetTopOfPage();
        writeHeaderLines();
        // The second pass starts at this same height on its first page, so that its rows stand
        // level with those of the first pass, although the header lines aren't repeated.
        const double topOfGrid = Prn.GetYPosition();
        m_progress.emplace(m_parent, "Laying out the pages");
        bool isComplete = writeColumns(1);
        // The legends take one of the 21 places, so the first pass prints grid columns 1 to 20 and
        // the second starts at 21. A grid of 30 columns leaves columns 21 to 29 for it.
        if (isComplete && m_grid.columnCount() > mostColumns) {
            Prn.NewPage();
            Prn.SetYPosition(topOfGrid);
            isComplete = writeColumns(mostColumns);
        }
        m_progress.reset();
        if (isComplete)
            Prn.Quit();
    }

private:
    void setUpPages()
    {
        const TFont title{.Size = 18, .Style = fsBold, .Color = clBlue}, plain{.Size = 10, .Color = clBlue};
        Prn.SetMargins(top, bottom, left, right);
        Prn.SetFontInfo(title);
        // Measured while the title font is set, because the shaded header and the start of the
        // rows both depend on it. With a line of 0.3 inches the header ends at 1.165 and the rows
        // start at 1.255.
        const double line = Prn.GetLineHeightInches();
        constexpr double headerBase = 0.625, detailMargin = 0.5, footerHeight = 0.4, footerText = 0.25;
        Prn.SetHeaderInfo(1, 0.6, m_report.title, AlignCenter, title);
        Prn.SetHeaderInfo(2, 0.9, platform::fileNameOf(m_report.name), AlignCenter,
                          {.Size = 14, .Style = fsBold, .Color = clRed});
        Prn.SetHeaderDim(left, top, right, line * 1.8 + headerBase, true, 1, headerShading);
        Prn.SetDetailTopBottom(line * 2.1 + headerBase, bottom - detailMargin);
        Prn.SetFooterDim(left, bottom - footerHeight, right, bottom, true, 1, footerShading);
        Prn.SetFooterInfo(1, bottom - footerText, "  " + m_report.name, AlignLeft, plain);
        Prn.SetPageNumberInfo(bottom - footerText, "page %d", AlignRight, false, plain);
        Prn.SetFontInfo({.Size = textSize});
    }

    void writeHeaderLines()
    {
        for (const HeaderText &line : m_report.header) {
            Prn.NextLine();
            Prn.WriteLine(left, Prn.GetYPosition(), line.caption);
            setSizeFor(line.text, right - left - captionWidth);
            Prn.WriteLine(left + captionWidth, Prn.GetYPosition(), line.text);
            Prn.SetFontSize(textSize);
        }
        Prn.NewLines(2);
    }

    // What is cut, or touches its neighbour, would be another number.
    void setSizeFor(const QString &text, double width)
    {
        // Goes down from 6 points one at a time and stops at 1, even if the text is still too
        // wide. The size found stays set, so the callers put textSize back afterwards.
        int size = textSize;
        Prn.SetFontSize(size);
        while (size > 1 && Prn.GetTextWidthInches(text) > width)
            Prn.SetFontSize(--size);
    }

    // The titles, and the columns of the grid from `first` on. False once the user has cancelled.
    bool writeColumns(int first)
    {
        const int count = std::min(m_grid.columnCount() - first, mostColumns - (first == 1));
        Prn.CreateColumn(1, left, titleWidth);
        // Twenty columns share 9 inches and get the full 0.45 each. The second pass can have 21,
        // which are narrowed to 9 / 21, about 0.43, to stay within the right margin.
        for (int column = 2; column <= count + 1; ++column)
            Prn.CreateColumn(column, Prn.GetColumnRight(column - 1),
                             std::min(numberWidth, (right - left - titleWidth) / count));
        // Column 1 of the page is the legends, column 0 of the grid. With `first` at 21, column 2
        // of the page is grid column 21.
        const auto gridColumn = [first](int column) { return column == 1 ? 0 : first + column - 2; };

        // Taken at the normal text size, before any cell shrinks its font; writeCell aligns to it.
        m_lineHeight = Prn.GetLineHeight();
        for (int column = 1; column <= count + 1; ++column) {
            const QString text = m_grid.text(0, gridColumn(column));
            const double y = Prn.GetYPosition();
            Prn.SetFontStyle(fsBold);
            setSizeFor(text, Prn.GetColumnWidth(column) - padding);
            Prn.TextColumnBox(Prn.GetColumnLeft(column), y, Prn.GetColumnRight(column), y + m_lineHeight, 1,
                              titleShading, text, column, AlignLeft);
        }
        Prn.SetFontStyle(0);
        Prn.SetFontSize(textSize);
        Prn.NewLines(2);
        for (int row = m_report.firstRow; row <= m_report.lastRow; ++row) {
            const double y = Prn.GetYPosition();
            for (int column = 1; column <= count + 1; ++column)
                writeCell(row, gridColumn(column), column, y);
            // The last cell may have shrunk the font, and writing may have moved the position.
            // Both are put back first, so that NextLine steps by the same amount after each row.
            Prn.SetFontSize(textSize);
            Prn.SetYPosition(y);
            Prn.NextLine();
            // Counting the rows with + 1 keeps the divisor above 0 when a single row is printed.
            if (!m_progress->goOn(double(row - m_report.firstRow)
                                  / (m_report.lastRow - m_report.firstRow + 1)))
                return false;
        }
        return true;
    }

    void writeCell(int row, int gridColumn, int column, double lineTop)
    {
        const QString text = m_grid.text(row, gridColumn);
        if (text.isEmpty())
            return;
        const bool isBold = gridColumn == 0 && m_grid.isHeading(row);
        if (isBold)
            Prn.SetFontStyle(fsBold);
        setSizeFor(text, Prn.GetColumnWidth(column) - padding);
        // Smaller text has a lower line and is moved down by the difference, so that the cells of
        // a row share their bottom edge. With lines of 0.10 and 0.06 inches it starts 0.04 lower.
        // This has to follow setSizeFor.
        const double y = lineTop + m_lineHeight - Prn.GetLineHeight();
        if (gridColumn == 0)
            Prn.WriteLineColumn(column, y, text);
        else
            Prn.WriteLineColumnRight(column, y, text);
        if (isBold)
            Prn.SetFontStyle(0);
    }

    const GridReport &m_report;
    const StatisticsGrid &m_grid;
    TMWPrintObject Prn;
    QWidget *const m_parent;
    double m_lineHeight = 0;
    std::optional<widgets::ProgressBox> m_progress;
};

} // namespace

void printGrid(const GridReport &report, QWidget *parent)
{
    Printout(report, parent).print();
}

} // namespace datamgmt
