/*
 * Draws the report on one A4 page in millimetres: logo, header, table of durations and capacities,
 * table of voltages and chart, from top to bottom. The places are fixed and don't follow from what
 * was drawn before, but the font and the columns are state of the print object that one step
 * leaves to the next. The header is therefore written in its own sizes before the tables, and the
 * upper table is finished before the voltages define their columns anew. A cell without readings
 * keeps its place in both tables and is left out of the chart.
 */
#include "datamgmt/reports/endvoltages/page.h"

#include "datamgmt/reports/core/cellstatistics.h"
#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/logo.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {

using namespace printing;

namespace {

// Millimetres.
constexpr double left = 27, right = 183;
// Five header columns of 31.2 fill the 156 between left and right. Five rows of 8.75 end at 80.75,
// above the table at 86.
constexpr double headerTop = 37, headerRow = 8.75, headerColumn = 31.2;
// Fourteen rows of 19/7 make 38, so the table ends at 124 and leaves 4 before the voltages. Adding
// rows means moving what stands below.
constexpr double tableTop = 86, tableRow = 19.0 / 7, belowLine = 0.15;
// Nine columns of 52/3 fill the same 156: one for the labels and eight for the cells.
constexpr double voltagesTop = 128, voltagesColumn = 52.0 / 3;
// Matches mostFiles of the report's kind. A ninth cell would be written over the row of averages.
constexpr int cellRows = 8;

// Taken in turn, and from the start again after the seventeenth.
constexpr TColor curveColors[] = {clRed,  clBlack,  0x00FF00, 0x800080, 0xFFFF00, 0xFF00FF,
                                  clGray, clSilver, 0x000080, 0x008080, 0x808000, clYellow,
                                  clNavy, clGreen,  clSilver, clGray,   clBlue};

// Nothing becomes an empty text, so a missing value leaves a blank and can't be taken for a
// measured zero.
QString textOf(const std::optional<double> &value, int decimals)
{
    return value ? platform::shownNumber(*value, decimals) : QString();
}

QString dateTextOf(platform::DateTime value)
{
    return platform::dateText(platform::dateOf(value));
}

class Page
{
public:
    Page(const CellDischarges &data, TMWPrintObject &Prn) : m_data(data), Prn(Prn) {}

    void print()
    {
        Prn.SetPaperSize(PAPER_A4);
        Prn.SetOrientation(poPortrait);
        Prn.SetMeasure(mtMM);
        // The page's size is asked for after paper, orientation and unit, on which its numbers
        // depend.
        Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
        Prn.SetPenColor(clBlack);
        Prn.SetFontInfo({"Arial", labelSize});
        printLogo();
        writeHeader();
        Prn.SetFontSize(tableSize); // which fits between the lines
        writeTable();
        writeVoltages();
        drawChart();
    }

private:
    static constexpr int labelSize = 8, valueSize = 10, tableSize = 6;

    void printLogo()
    {
        const QImage logo = logoNamed("KVEL_Rep011_I1.bmp");
        constexpr double gap = 2;
        // Without an image the space just stays free. Otherwise its height is subtracted, so that
        // it ends 2 above the header: a logo 20 high starts at 15.
        if (!logo.isNull())
            Prn.PrintGraphic(left, headerTop - gap - Prn.PixelsToMMVertical(logo.height()), ownSize, ownSize,
                             logo);
    }

    void horizontalLine(double y) { Prn.DrawLine(left, y, right, y, 1); }
    void verticalLine(double x, double from, double to) { Prn.DrawLine(x, from, x, to, 1); }

    // Puts the label on top in the small font and the value below it in the larger one. Expects
    // labelSize to be set, and sets it again for the next field.
    void writeField(int row, double from, double to, const QString &label, const QString &value)
    {
        constexpr double padding = 1;
        const double y = headerTop + row * headerRow;
        writeBetween(Prn, from + padding, to - padding, y, label);
        Prn.SetFontSize(valueSize);
        // The line height is asked for after the change of size, so it is that of the value's
        // font.
        writeBetween(Prn, from + padding, to - padding, y + Prn.GetLineHeight(), value);
        Prn.SetFontSize(labelSize);
    }

    void writeHeader()
    {
        constexpr int rows = 5, splitRows = 2, columns = 5;
        for (int row = 0; row <= rows; ++row)
            horizontalLine(headerTop + row * headerRow);
        // Only the outer lines, 0 and 5, run through all the rows. The inner ones stop after the
        // second, because the last three rows hold one field each over the whole width.
        for (int column = 0; column <= columns; ++column)
            verticalLine(left + column * headerColumn, headerTop,
                         headerTop + (column % columns == 0 ? rows : splitRows) * headerRow);
        struct Field {
            const char *label;
            QString value;
        };
        const Field fields[splitRows][columns] = {{{"Cell Type", m_data.CellType},
                                                   {"Chemistry", m_data.Chemistry},
                                                   {"Manufacturer", m_data.Manufacturer},
                                                   {"Expiry date on cell", m_data.ExpiryDate},
                                                   {"Sample ID", m_data.SampleID}},
                                                  {{"Test Unit", m_data.SystemID},
                                                   {"Discharge begin", dateTextOf(m_data.StartDateTime)},
                                                   {"Discharge end", dateTextOf(m_data.EndDateTime)},
                                                   {"Test procedure", m_data.ProcedureName},
                                                   {"", ""}}};
        for (int row = 0; row < splitRows; ++row) {
            for (int column = 0; column < columns; ++column) {
                const double x = left + column * headerColumn;
                writeField(row, x, x + headerColumn, fields[row][column].label, fields[row][column].value);
            }
        }
        writeField(2, left, right, "File name", m_data.FileName);
        writeField(3, left, right, "Test description", m_data.ProcedureComment);
        writeField(4, left, right, "Comment", m_data.TestInfo);
    }

    void write(int column, int row, const QString &text, TextAlignment alignment = AlignCenter)
    {
        writeInColumn(Prn, column, tableTop + row * tableRow + belowLine, text, alignment);
    }

    void writeTable()
    {
        // Together 156, the width from left to right. Columns 3 and 4 belong to the first end
        // voltage, 5 and 6 to the second, each pair with a duration and a capacity.
        constexpr double widths[] = {48.048, 7.488, 25.116, 25.116, 25.116, 25.116};
        // Rows 0 to 2 are headings, 3 to 10 the cells and 11 to 13 the summary; the closing line
        // is drawn at 14. With fewer than eight cells the rows left over stay empty.
        constexpr int firstCell = 3, average = firstCell + cellRows, end = average + 3;
        double x = left;
        for (int column = 1; double width : widths) {
            Prn.CreateColumn(column, x, width);
            x += width;
            const bool isHalf = column == 3 || column == 5; // two columns share their heading
            verticalLine(x, tableTop + (isHalf ? firstCell : 0) * tableRow, tableTop + end * tableRow);
            ++column;
        }
        verticalLine(left, tableTop, tableTop + end * tableRow);
        for (int row : {0, firstCell, average, end})
            horizontalLine(tableTop + row * tableRow);

        write(1, 0, "End voltages", AlignLeft);
        write(1, 2, "File names", AlignLeft);
        write(2, 2, "Ch");
        for (int row = firstCell; const DischargedCell &cell : m_data.cells) {
            write(1, row, platform::baseNameOf(cell.path), AlignLeft);
            write(2, row++, QString::number(cell.Chan));
        }
        for (int row = average; const char *label : {"Average", "Minimum", "Maximum"})
            write(1, row++, label, AlignLeft);
        for (size_t i = 0; i < m_data.EndV.size(); ++i)
            writeEndVoltage(i, 3 + 2 * int(i), firstCell, average);
    }

    void writeEndVoltage(size_t index, int column, int firstCell, int average)
    {
        // Indexed by ChartType, so the order must be that of TimeUnit.
        static constexpr const char *headings[] = {"cyc", "t[m]", "t[h]", "t[d]"};
        // Centred over both columns of the pair, whose edges are known because writeTable created
        // all the columns beforehand. Without an end voltage only this heading is left out.
        if (m_data.EndV[index])
            writeBetween(Prn, Prn.GetColumnLeft(column), Prn.GetColumnRight(column + 1), tableTop + belowLine,
                         platform::shownNumber(*m_data.EndV[index], 2) + " V", AlignCenter);
        write(column, 2, headings[size_t(m_data.ChartType)]);
        write(column + 1, 2, "Capacity [mAh]");

        const int decimals = m_data.ChartType == TimeUnit::Cycles ? 0 : 1;
        writeValues(column, firstCell, average, decimals,
                    [&](const DischargedCell &cell) { return m_data.durationOf(cell, index); });
        writeValues(column + 1, firstCell, average, 1,
                    [&](const DischargedCell &cell) { return m_data.capacityOf(cell, index); });
    }

    // Writes one column from the top down and collects its values on the way. Both row numbers are
    // copies that are counted up here, so the caller can pass the same ones for the next column.
    template<typename ValueOf>
    void writeValues(int column, int firstCell, int average, int decimals, ValueOf valueOf)
    {
        std::vector<std::optional<double>> values;
        for (const DischargedCell &cell : m_data.cells) {
            values.push_back(valueOf(cell));
            write(column, firstCell++, textOf(values.back(), decimals));
        }
        // Works on the collected values, not on the rounded texts. Without a summary the three
        // rows stay blank.
        const std::optional<CellStatistics> summary = statisticsOf(values);
        if (!summary)
            return;
        for (double value : {summary->mean, summary->min, summary->max})
            write(column, average++, platform::shownNumber(value, decimals));
    }

    void writeVoltages()
    {
        constexpr int rows = 3, columns = cellRows + 1;
        for (int row = 0; row <= rows; ++row)
            horizontalLine(voltagesTop + row * tableRow);
        verticalLine(left, voltagesTop, voltagesTop + rows * tableRow);
        for (int column = 1; column <= columns; ++column) {
            // Uses the column numbers from 1 again with other places, so nothing of the upper
            // table may be written after this.
            Prn.CreateColumn(column, left + (column - 1) * voltagesColumn, voltagesColumn);
            verticalLine(left + column * voltagesColumn, voltagesTop, voltagesTop + rows * tableRow);
        }
        const auto write = [this](int column, int row, const QString &text) {
            writeInColumn(Prn, column, voltagesTop + row * tableRow + belowLine, text, AlignCenter);
        };
        write(1, 1, "OCV[V]");
        write(1, 2, "CCV[V]");
        // Column 1 holds the labels, so cell 1 stands in column 2. A file that couldn't be read
        // still gets its heading and uses up its column, which keeps the numbers in step with the
        // rows of the upper table.
        for (int column = 2; const DischargedCell &cell : m_data.cells) {
            write(column, 0, QString("Cell %1").arg(column - 1));
            if (cell.measured) {
                write(column, 1, textOf(cell.measured->OCV, 3));
                write(column, 2, textOf(cell.measured->CCV, 3));
            }
            ++column;
        }
    }

    void drawChart()
    {
        // In the order of TimeUnit. A report that counts cycles has its curves titled in minutes,
        // so the first two entries are alike.
        static constexpr const char *titles[] = {"Time [m]", "Time [m]", "Time [h]", "Time [d]"};
        std::vector<GraphCurve> curves;
        for (const DischargedCell &cell : m_data.cells) {
            if (!cell.measured)
                continue;
            GraphCurve curve = cell.measured->curve;
            // Counts only the curves already taken, so colors move up when a cell is skipped: with
            // the second of three unreadable, the third gets the second color.
            curve.color = curveColors[curves.size() % std::size(curveColors)];
            curves.push_back(std::move(curve));
        }
        // Tmax comes in minutes and the curves in the report's unit, so the limit is converted
        // first. In hours, 90 minutes become 1.5, and scaledX ends the axis at 1.6.
        const GraphAxis time =
            scaledX(titles[size_t(m_data.ChartType)], 0, m_data.Tmax * m_data.timeFactor());
        const ReportGraph graph(Prn, {.plot = {47, 147, 136, 109}, .lineUnit = 1}, time,
                                {scaledY("Voltage [V]", 0, m_data.Vmax)});
        graph.drawFrame();
        for (const std::optional<double> &EndV : m_data.EndV) {
            if (EndV)
                graph.drawLevel(*EndV);
        }
        graph.drawCurves(curves);
        graph.drawLegend(curves, ReportGraph::BottomLeft);
    }

    // Both are only referred to, so they must outlive the page.
    const CellDischarges &m_data;
    TMWPrintObject &Prn;
};

} // namespace

void printCellDischarges(const CellDischarges &data, TMWPrintObject &Prn)
{
    Page(data, Prn).print();
}

} // namespace datamgmt
