/*
 * Prints the chosen rows of a grid as a table, cut into bands of columns where it is wider than
 * the page. The job is checked for size first, then a report object opens the printer, lays out
 * the page frame, measures the texts and prints band after band. The page measures must be set
 * before the columns are measured, and the widths must be complete before a band is formed.
 * Measuring and printing report to one progress box, and a cancel in either ends the run.
 */
#include "viewer/windows/printing/recordreport.h"

#include "formats/datafile/headerdata.h"
#include "platform/messages.h"
#include "platform/time/datetime.h"
#include "printing/printobject.h"
#include "viewer/core/files/textfile.h"
#include "viewer/core/grid/celltexts.h"
#include "widgets/windows/longwork.h"

#include <QLocale>

namespace viewer {

using namespace printing;

namespace {

// Reckons with 60 rows to a page; bands are not counted.
constexpr size_t rowsOfHundredPages = 6000;
// At half a kilobyte each, four million cells come to about two gigabytes.
constexpr size_t mostCells = 4'000'000; // a recorded cell takes half a kilobyte
constexpr double pixelsPerInch = 100;   // of a column's width on the screen
constexpr double margin = 0.5, textMargin = 0.04;
constexpr int linesAboveHeading = 3;
constexpr TColor clAqua = 0xFFFF00;

class RecordReport
{
public:
    RecordReport(const PrintJob &job, std::vector<qsizetype> rows, QWidget *parent)
        : m_job(job), m_rows(std::move(rows)), m_cells(job.grid), Prn(parent)
    {
        Prn.Title = "Print Preview Test";
        Prn.Preview = job.preview;
        Prn.ShowPrintDialog = Prn.UseMarginOffset = Prn.UseQualitySetting = false;
        Prn.ClipColumns = Prn.DetailAreaPrintingOnly = true;
        Prn.ShowProgress = Prn.ShowProgressPercent = Prn.UseDisplayPanel = true;
        Prn.DisplayPanel.MinPanelHeight = 50;
        Prn.DisplayPanel.ShowProgress = Prn.DisplayPanel.ShowProgressPercent = true;
        Prn.DisplayPanel.ProgressStartColor = clYellow;
        Prn.DisplayPanel.ProgressStopColor = clAqua;
        // The callback holds this, so the object must stay where it was built for as long as Prn
        // can start a page.
        Prn.OnNewPage = [this] { PrnNewPage(); };
    }

    void print()
    {
        Prn.GetPrinterSpecs();
        if (!m_job.printerWasSetUp)
            Prn.SetOrientation(poLandscape);
        if (!Prn.Start())
            return;
        Prn.SetTransparent(true);
        SetPageDefaults();
        Prn.SetPenColor(clBlack);
        Prn.NextLine();
        m_progress.emplace(Prn.DisplayParent, "Laying out the pages");
        const bool isComplete = measureColumns() && printBands();
        m_progress.reset();
        if (isComplete)
            Prn.Quit();
    }

private:
    const GridColumns &columns() const { return m_job.grid->columns; }

    // Every cell is measured and then printed. False once the operator has cancelled.
    bool noteProgress(qsizetype cells)
    {
        m_cellsDone += cells;
        // Twice the cell count is the whole: with 100 rows and 10 columns, measuring ends at 1000
        // of 2000, or 0.5, and printing at 1.0. The calls stand inside loops over rows and
        // columns, so neither factor is zero here.
        return m_progress->goOn(double(m_cellsDone)
                                / (2.0 * double(m_rows.size()) * double(columns().size())));
    }

    void SetPageDefaults()
    {
        constexpr double headerBase = 0.625, firstLine = 0.75, secondLine = 0.95, footerHeight = 0.4;
        const formats::THeaderData &header = m_job.grid->store.file.header;
        const QLocale locale;
        const QString started = locale.toString(platform::dateOf(header.StartDateTime), u"d MMMM yyyy, ")
                                + platform::formatDateTime(u"hh:mm:ss AP", header.StartDateTime);
        const double line = Prn.GetLineHeightInches();
        PageRightX = Prn.GetPageWidth() - margin;
        PageBottomY = Prn.GetPageHeight() - margin;
        Prn.SetMargins(margin, PageBottomY, margin, PageRightX);
        // The header ends 1.5 lines below headerBase and the details start 2 lines below it, which
        // leaves half a line between them. On a page 8.5 inches high PageBottomY is 8.0, so the
        // details end at 7.5 and the footer begins at 7.6.
        Prn.SetHeaderDim(margin, margin, PageRightX, 1.5 * line + headerBase, true, 0, 0);
        Prn.SetDetailTopBottom(2 * line + headerBase, PageBottomY - margin);
        const TFont plain{.Size = 10};
        Prn.SetHeaderInfo(1, margin, "Trevik", AlignCenter, {.Size = 12, .Style = fsBold, .Color = clBlue});
        Prn.SetHeaderInfo(2, firstLine, "System: " + header.SystemID, AlignLeft, plain);
        Prn.SetHeaderInfo(3, firstLine, "FileName: " + m_job.fileName, AlignCenter, plain);
        Prn.SetHeaderInfo(4, firstLine, locale.toString(QDate::currentDate(), u"d MMMM yyyy"), AlignRight,
                          plain);
        Prn.SetHeaderInfo(5, secondLine, "Start Of Test:  " + started, AlignLeft, plain);
        Prn.SetHeaderInfo(6, secondLine, "Procedure: " + header.ProcName, AlignRight, plain);
        Prn.SetFooterDim(margin, PageBottomY - footerHeight, PageRightX, PageBottomY, true, 0, 0);
    }

    // As on the screen, but wide enough for every text and no wider than the page.
    bool measureColumns()
    {
        for (int column = 0; column < std::ssize(columns()); ++column) {
            double widest = Prn.GetTextWidthInches(columns()[column].heading);
            for (const qsizetype row : m_rows) {
                widest = std::max(widest, Prn.GetTextWidthInches(m_cells.at(row, column)));
                if (!noteProgress(1))
                    return false;
            }
            // A column of 80 pixels asks for 0.8 inch; if its widest text takes 0.9, it gets 0.94.
            // The cap is the width between the margins, 10 inches on a page 11 wide, so a single
            // column fits a band.
            m_widths.push_back(std::min(
                std::max(columns()[column].width / pixelsPerInch, widest + textMargin), PageRightX - margin));
        }
        return true;
    }

    // The print columns of the band that starts at this column of the grid; returns how many they are.
    int CreateColumns(int first)
    {
        int count = 0;
        for (double x = margin; first + count < std::ssize(m_widths) && count < columnCount;) {
            const double width = m_widths[first + count];
            // The first column is taken whatever its width, so this test can't leave a band empty
            // and stall printBands(). With three widths of 4 between 0.5 and 10.5, the third would
            // end at 12.5 and opens the next band.
            if (count > 0 && x + width > PageRightX)
                break;
            Prn.CreateColumn(++count, x, width);
            x += width;
        }
        return count;
    }

    bool printBands()
    {
        for (int first = 0, count = 0; first < std::ssize(columns()); first += count) {
            if (first > 0)
                Prn.NewPage();
            count = CreateColumns(first);
            if (!printBand(first, count))
                return false;
        }
        return true;
    }

    bool printBand(int first, int count)
    {
        // A box begins at its line: any higher, and it would paint over the commas of the line above.
        const auto printLine = [&](auto textOf) {
            // Print columns count from 1 in each band, grid columns from 0: number 1 of a band
            // that starts at 2 shows grid column 2.
            for (int number = 1; number <= count; ++number)
                Prn.TextColumnBox(1, clWhite, textOf(first + number - 1), number, AlignCenter);
        };
        const auto printHeadings = [&] {
            Prn.NewLines(linesAboveHeading);
            printLine([&](int column) { return columns()[column].heading; });
            Prn.Increment();
        };
        printHeadings();
        for (const qsizetype row : m_rows) {
            // Tested before the row is written, so that a new page gets its headings first and the
            // row goes below them.
            if (Prn.GetLinesLeft() < 1) {
                Prn.NewPage();
                printHeadings();
            }
            Prn.NextLine();
            printLine([&](int column) { return m_cells.at(row, column); });
            if (!noteProgress(count))
                return false;
        }
        return true;
    }

    void PrnNewPage()
    {
        // Raised before use, so the first page is 1; the count runs on through the bands.
        Prn.WriteLineAlign(PageBottomY, QString("Page %1").arg(++PrintPageNo), AlignCenter, 0);
    }

    const PrintJob &m_job;
    const std::vector<qsizetype> m_rows;
    CellTexts m_cells;
    std::vector<double> m_widths; // of the columns, in inches
    std::optional<widgets::ProgressBox> m_progress;
    qsizetype m_cellsDone = 0;
    TMWPrintObject Prn;
    double PageRightX = 0, PageBottomY = 0;
    int PrintPageNo = 0;
};

} // namespace

void PrintData(const PrintJob &job, QWidget *parent)
{
    using platform::Button;
    // Collected up front, so that both limits below count the rows to be printed rather than the
    // whole grid.
    std::vector<qsizetype> rows;
    for (qsizetype row = 0; row < job.grid->rows.size(); ++row) {
        if (isOutput(*job.grid, row, job.range))
            rows.push_back(row);
    }
    // For 20 columns this allows 200,000 rows; the max() keeps a grid without columns from
    // dividing by zero.
    const size_t most = mostCells / std::max<size_t>(job.grid->columns.size(), 1);
    if (rows.size() > most) {
        platform::ask(
            {.text = QString("One print job takes at most %L1 of these records. Print a smaller range, or "
                             "save them as a text file.")
                         .arg(most),
             .severity = platform::Severity::Warning});
        return;
    }
    const platform::Message warning{
        .text = "This print job will exceed 100 pages. Are you sure you want to proceed?",
        .severity = platform::Severity::Warning,
        .buttons = {Button::Yes, Button::Cancel}};
    // Up to 6000 rows print unasked; beyond that, anything but Yes drops the job.
    if (rows.size() <= rowsOfHundredPages || platform::ask(warning) == Button::Yes)
        RecordReport(job, std::move(rows), parent).print();
}

} // namespace viewer
