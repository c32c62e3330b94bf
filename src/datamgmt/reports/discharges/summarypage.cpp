/*
 * Draws a SummaryPage on the printer and works out the statistics that stand below its table.
 * Page::print first sets paper, units and the right edge, from which the other steps take their
 * positions, and then goes from the logos down to the chart. What differs between reports comes
 * from the Layout, while the header's rows have fixed places. The font is carried from step to
 * step, so the order of the texts matters.
 */
#include "datamgmt/reports/discharges/summarypage.h"

#include "datamgmt/reports/core/cellstatistics.h"
#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/logo.h"
#include "platform/texts/numbers.h"
#include "printing/printobject.h"

namespace datamgmt {

using namespace printing;

namespace {

// Inches.
constexpr double pageHeight = 11, left = 0.59, top = 0.25, bottom = pageHeight - 0.25, rightMargin = 0.31;
constexpr double padding = 0.1;
// Four rows fit exactly: 0.75 + 4 * 0.4 = 2.35. Two hold the fields, one the comment and one the
// procedure.
constexpr double headerTop = 0.75, headerRow = 0.4, headerEnd = 2.35, headingsEnd = 2.75;
constexpr double firstRow = 2.76, rowHeight = 0.16;
constexpr int headerColumns = 5;

class Page
{
public:
    Page(const SummaryPage &page, TMWPrintObject &Prn) : m_page(page), m_layout(page.layout), Prn(Prn) {}

    void print()
    {
        // Paper and orientation are set before the page's width is asked for. Without a fixed
        // width the paper stays as it is.
        if (m_layout.width)
            Prn.SetPaperSize(PAPER_A4);
        Prn.SetOrientation(poPortrait);
        Prn.SetMeasure(mtInches);
        Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
        Prn.SetPenColor(clBlack);
        // The default width of 8.29 puts the right edge at 7.98 and makes a header column (7.98 -
        // 0.59) / 5 = 1.478 wide.
        m_right = m_layout.width.value_or(Prn.GetPageWidth()) - rightMargin;
        m_headerWidth = (m_right - left) / headerColumns;
        m_headerRight = m_right - (m_layout.hasTallLogo ? m_headerWidth : 0);

        printLogos();
        drawFrame();
        writeHeader();
        writeHeadings();
        // The headings set no font and come out in what writeHeader left; the table needs its own.
        Prn.SetFontInfo({"Courier New", 8});
        writeRows();
        drawChart();
    }

private:
    void printLogos()
    {
        constexpr QSize small(200, 35), tall(130, 172); // printer pixels
        constexpr double logoTop = 0.35;
        for (size_t i = 0; i < m_page.logos.size(); ++i) {
            const QImage logo = logoNamed(m_page.logos[i]);
            const QSize room = i == 1 && m_layout.hasTallLogo ? tall : small;
            // A logo is made smaller but not larger: 400 by 100 pixels in the small room become
            // 140 by 35.
            const bool fits = logo.width() <= room.width() && logo.height() <= room.height();
            const QSize size = fits ? logo.size() : logo.size().scaled(room, Qt::KeepAspectRatio);
            const double width = Prn.PixelsToInchesHorizontal(size.width());
            Prn.PrintGraphic(i == 0 ? left + padding : m_right - width, logoTop, width,
                             Prn.PixelsToInchesVertical(size.height()), logo);
        }
    }

    void horizontalLine(double y, double right, int width = 1) { Prn.DrawLine(left, y, right, y, width); }
    void verticalLine(double x, double from, double to) { Prn.DrawLine(x, from, x, to, 1); }

    double columnWidth() const { return (m_right - m_layout.valuesAt) / m_layout.valueColumns; }
    double columnAt(double column) const { return m_layout.valuesAt + column * columnWidth(); }

    void drawFrame()
    {
        Prn.DrawBox(left, top, m_right, bottom, 4);
        // Ends half a row early so that rounding can't add a line at headerEnd, which is drawn
        // below over the full width. The lines fall at 0.75, 1.15, 1.55 and 1.95.
        for (double y = headerTop; y < headerEnd - headerRow / 2; y += headerRow)
            horizontalLine(y, m_headerRight);
        horizontalLine(headerEnd, m_right);
        horizontalLine(headingsEnd, m_right);
        horizontalLine(m_layout.rowsEnd, m_right);
        horizontalLine(m_layout.tableEnd, m_right, 3);

        constexpr double fieldsEnd = headerTop + 2 * headerRow;
        for (int column = 1; column < headerColumns; ++column)
            verticalLine(left + column * m_headerWidth, headerTop, fieldsEnd);
        if (m_layout.hasTallLogo)
            verticalLine(m_headerRight, top, headerEnd);
        // Where the labels of the statistics reach the values, this line would cut through them,
        // so it ends with the rows.
        verticalLine(m_layout.channelAt, headerEnd,
                     m_layout.labelsReachValues ? m_layout.rowsEnd : m_layout.tableEnd);
        for (double column : m_layout.ruledColumns)
            verticalLine(columnAt(column), headerEnd, m_layout.tableEnd);
    }

    void writeField(double x, double right, int row, const SummaryPage::Field &field)
    {
        const double y = headerTop + 0.05 + row * headerRow;
        Prn.SetFontInfo({"Arial", 8});
        writeBetween(Prn, x + padding, right - padding / 2, y, field.value);
        Prn.SetFontInfo({"Arial", 6});
        writeBetween(Prn, x + padding, right - padding / 2, y + headerRow / 2, field.label);
    }

    void writeHeader()
    {
        for (int row = 0; row < int(m_page.header.size()); ++row) {
            // With a tall logo the fifth column lies beyond m_headerRight, so a report has to
            // leave those fields empty.
            for (int column = 0; column < headerColumns; ++column) {
                const double x = left + column * m_headerWidth;
                writeField(x, x + m_headerWidth, row, m_page.header[size_t(row)][size_t(column)]);
            }
        }
        writeField(left, m_headerRight, 2, m_page.comment);
        writeField(left, m_headerRight, 3, m_page.procedure);
    }

    void writeHeadings()
    {
        constexpr double lines[] = {2.4, 2.6};
        if (m_page.hasEndVoltages)
            writeBetween(Prn, left + padding, m_layout.channelAt, lines[0], "End voltages:");
        writeBetween(Prn, left + padding, m_layout.channelAt, lines[1], "File name");
        writeBetween(Prn, m_layout.channelAt, m_layout.valuesAt, lines[1], "Ch.", AlignCenter);
        for (const SummaryPage::Heading &heading : m_page.headings)
            writeBetween(Prn, columnAt(heading.column), columnAt(heading.column + 1), lines[heading.line],
                         heading.text, AlignCenter);
    }

    void writeValues(double y, const SummaryPage::Row &row)
    {
        // The index is the column, so a value that is missing leaves its place blank and the
        // others stay where they are.
        for (size_t i = 0; i < row.values.size(); ++i) {
            if (row.values[i])
                writeBetween(Prn, columnAt(double(i)), columnAt(double(i) + 1), y,
                             platform::shownNumber(*row.values[i], m_page.decimals) + ' ', AlignRight);
        }
    }

    void writeRows()
    {
        // Rows move closer when they would run past rowsEnd: fifteen up to 4.83 get 2.07 / 15 =
        // 0.138 each instead of 0.16. The 1 keeps an empty table from dividing by zero.
        const double room = (m_layout.rowsEnd - firstRow) / double(std::max<size_t>(m_page.rows.size(), 1));
        double y = firstRow;
        for (const SummaryPage::Row &row : m_page.rows) {
            writeBetween(Prn, left + padding, m_layout.channelAt, y, row.name);
            if (row.channel)
                writeBetween(Prn, m_layout.channelAt, m_layout.valuesAt, y, QString::number(*row.channel),
                             AlignCenter);
            writeValues(y, row);
            y += std::min(room, rowHeight);
        }
        // Starts at a fixed height however many rows there are. Five statistics from 4.85 end at
        // 5.65, just above a tableEnd of 5.68.
        y = m_layout.statisticsAt;
        for (const SummaryPage::Row &row : m_page.statistics) {
            writeBetween(Prn, left, m_layout.labelsReachValues ? m_layout.valuesAt : m_layout.channelAt, y,
                         row.name, AlignRight);
            writeValues(y, row);
            y += rowHeight;
        }
    }

    void drawChart()
    {
        constexpr double besideLeft = 0.75, besideRight = 0.75, above = 0.2, below = 0.55;
        const bool hasRightAxis = m_page.y.size() > 1;
        // The chart takes what is left below the table: a tableEnd of 4.75 gives a plot from 4.95
        // to 10.2. A second axis gets 0.75 on the right, otherwise 0.3 is kept free.
        const QRectF plot(QPointF(left + besideLeft, m_layout.tableEnd + above),
                          QPointF(m_right - (hasRightAxis ? besideRight : padding + above), bottom - below));
        const ReportGraph graph(Prn, layoutInInches(plot, 16.5), m_page.x, m_page.y);
        graph.drawFrame();
        graph.drawCurves(m_page.curves);
    }

    const SummaryPage &m_page;
    const SummaryPage::Layout &m_layout;
    TMWPrintObject &Prn;
    double m_right = 0;
    double m_headerWidth = 0, m_headerRight = 0; // of its columns, and of all of it
};

} // namespace

std::vector<SummaryPage::Row> statisticsOf(const std::vector<SummaryPage::Row> &rows, size_t count)
{
    struct Kind {
        const char *name;
        double CellStatistics::*value;
    };
    constexpr Kind kinds[] = {{"Mean ", &CellStatistics::mean},
                              {"Std. dev. ", &CellStatistics::deviation},
                              {"Median ", &CellStatistics::median},
                              {"Min ", &CellStatistics::min},
                              {"Max ", &CellStatistics::max}};
    std::vector<SummaryPage::Row> statistics;
    // `count` can't be more than the five kinds.
    for (size_t i = 0; i < count; ++i)
        statistics.push_back({.name = kinds[i].name});
    // Rows may differ in length, so the longest sets the number of columns and shorter ones count
    // as not measured there.
    size_t columns = 0;
    for (const SummaryPage::Row &row : rows)
        columns = std::max(columns, row.values.size());
    for (size_t column = 0; column < columns; ++column) {
        std::vector<std::optional<double>> values;
        for (const SummaryPage::Row &row : rows)
            values.push_back(column < row.values.size() ? row.values[column] : std::nullopt);
        const std::optional<CellStatistics> all = statisticsOf(values);
        // Each statistic gets an entry for every column, if need be an empty one, so that the
        // columns stay aligned.
        for (size_t i = 0; i < count; ++i)
            statistics[i].values.push_back(all ? std::optional((*all).*kinds[i].value) : std::nullopt);
    }
    return statistics;
}

Result<void> printSummaryPage(const SummaryPage &page, TMWPrintObject &Prn)
{
    Page(page, Prn).print();
    return {};
}

} // namespace datamgmt
