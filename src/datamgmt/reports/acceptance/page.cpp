/*
 * Lays out one landscape A4 page: a grid of identity fields at the top, a chart of voltage over
 * capacity below it, and a table of conditions and results at the foot. The blocks hang on each
 * other from top to bottom. The identity grid is drawn first and leaves its lower edge in
 * m_bottom, from which the chart and the table take their places. The height of a text line, read
 * once after the font is chosen, sets the rows of both grids. The table is then written row by
 * row, with m_y holding the top of the current one.
 */
#include "datamgmt/reports/acceptance/page.h"

#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "platform/texts/numbers.h"

namespace datamgmt {

using namespace printing;

namespace {

// Inches.
constexpr double left = 0.875, top = 0.875, rightMargin = 1.125;
// Counted from m_bottom. The plot ends 0.6 inch earlier, at m_bottom + 3.9, so a change here moves
// the table and stretches the plot together.
constexpr double belowHeader = 4.5; // to the table of results

// A missing value gives an empty cell, which keeps "not measured" apart from a measured zero.
QString textOf(const std::optional<double> &value)
{
    return value ? platform::shownNumber(u"0.0##", *value) : QString();
}

class Page
{
public:
    // Both arguments are kept as references, so they must outlive the page.
    Page(const THdrData &data, TMWPrintObject &Prn) : m_data(data), Prn(Prn) {}

    // The order matters: the unit is set before lengths are passed or read, the font before
    // GetLineHeight, and writeIdentity runs before the two blocks that need m_bottom.
    void print()
    {
        Prn.SetPaperSize(PAPER_A4);
        Prn.SetOrientation(poLandscape);
        Prn.SetMeasure(mtInches);
        Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
        Prn.SetPenColor(clBlack);
        Prn.SetFontInfo({"Times New Roman", 10});
        m_line = Prn.GetLineHeight();
        writeIdentity();
        drawChart();
        writeResults();
    }

private:
    void write(double from, double to, double y, const QString &text, bool isBold)
    {
        constexpr double padding = 0.03;
        Prn.SetFontStyle(isBold ? fsBold : 0);
        writeBetween(Prn, from + padding, to - padding, y, text);
    }

    void writeIdentity()
    {
        constexpr int rows = 2, fields = 3;
        // Seven edges bound six columns, taken in pairs of label and value. Field 1 starts at
        // columns[2], so its label runs from 4.35 to 5.5 and its value from there to 6.855.
        const double columns[] = {left, 2.41, 4.35, 5.5, 6.855, 7.875, Prn.GetPageWidth() - rightMargin};
        struct Field {
            const char *label;
            QString value;
        };
        const Field texts[rows][fields] = {{{"Test Type", m_data.TestType},
                                            {"Manufacturer", m_data.Manufacturer},
                                            {"Cell Type", m_data.CellType}},
                                           {{"Batch Number", m_data.BatchNum},
                                            {"Test Number", m_data.TestNum},
                                            {"Engineer", m_data.Engineer}}};
        for (int row = 0; row < rows; ++row) {
            for (int field = 0; field < fields; ++field) {
                const double *column = columns + 2 * field;
                const double y = top + row * m_line;
                write(column[0], column[1], y, texts[row][field].label, true);
                write(column[1], column[2], y, texts[row][field].value, false);
            }
        }
        // Set before the vertical lines, which end here. With two rows the loop below draws three
        // horizontal lines, hence the <=.
        m_bottom = top + rows * m_line;
        for (int row = 0; row <= rows; ++row)
            Prn.DrawLine(left, top + row * m_line, std::end(columns)[-1], top + row * m_line, 1);
        for (double x : columns)
            Prn.DrawLine(x, top, x, m_bottom, 1);
    }

    void drawChart()
    {
        constexpr double leftOfPlot = 1, rightOfPlot = 10.75, belowPlot = 0.6;
        const QRectF plot(QPointF(leftOfPlot, m_bottom + 0.2),
                          QPointF(rightOfPlot, m_bottom + belowHeader - belowPlot));
        GraphAxis capacity = scaledX("Capacity/mAh", 0, m_data.MaxX);
        // Marks at least 1 mAh apart need no decimals. With a finer division the mask from scaledX
        // stays.
        if (capacity.div >= 1)
            capacity.mask = "#,###";
        // Adds 0.1 V and rounds to a tenth, so the top mark lies a little above the highest point:
        // 1.63 gives 17.3, then 17, then 1.7.
        const double highest = std::nearbyint((m_data.MaxY + 0.1) * 10) / 10;
        const ReportGraph graph(Prn, layoutInInches(plot), capacity,
                                {fixedAxis("Voltage/V", m_data.EndVoltsFloat, highest, 0.1, "#,##0.0")});
        graph.drawFrame();
        graph.drawCurves(m_data.curves);
    }

    // Of the table of results.
    enum Column { Condition = 1, ConditionValue, ConditionUnit, Gap, Result, Cold, Ambient, Hot, ResultUnit };

    // Writes into the row at m_y, so beginRow must have run. The colour goes back to black
    // afterwards, or later cells would inherit that of a temperature group.
    void writeCell(int column, const QString &text, bool isBold, TColor color = clBlack)
    {
        Prn.SetFontStyle(isBold ? fsBold : 0);
        Prn.SetFontColor(color);
        writeInColumn(Prn, column, m_y, text,
                      column == Condition || column == Result ? AlignLeft : AlignCenter);
        Prn.SetFontColor(clBlack);
    }

    // Moves down first and draws then, so m_y stays at the top of the row being filled. The Gap
    // column gets a box as well.
    void beginRow()
    {
        m_y += m_line;
        for (int column = Condition; column <= ResultUnit; ++column)
            Prn.DrawBox(Prn.GetColumnLeft(column), m_y, Prn.GetColumnRight(column), m_y + m_line, 1);
    }

    void writeCondition(const QString &label, const QString &value, const QString &unit, bool isBold = false)
    {
        writeCell(Condition, label, true);
        writeCell(ConditionValue, value, isBold);
        writeCell(ConditionUnit, unit, true);
    }

    // Group i goes into column Cold + i. The groups must therefore come in the order cold,
    // ambient, hot, and a fourth would land in the unit's column.
    template<typename TextOf>
    void writeGroups(const QString &label, TextOf textOf, const QString &unit, bool isBold = false)
    {
        writeCell(Result, label, true);
        for (size_t i = 0; i < m_data.groups.size(); ++i)
            writeCell(Cold + int(i), textOf(m_data.groups[i]), isBold, colorOf(THdrData::Group(i)));
        writeCell(ResultUnit, unit, true);
    }

    void writeResults()
    {
        // Two columns of 1.1875 and seven of 0.9375 make 8.9375 inches, so the table ends at
        // 10.1375. The columns must exist before beginRow asks for their edges.
        double x = 1.2;
        for (int column = Condition; column <= ResultUnit; ++column) {
            const double width = column == Condition || column == Result ? 1.1875 : 0.9375;
            Prn.CreateColumn(column, x, width);
            x += width;
        }
        // One line too high on purpose: the first beginRow adds it back.
        m_y = m_bottom + belowHeader - m_line;
        beginRow();
        writeCell(Condition, "Test Details", true);
        writeCell(ConditionValue, "Receipt Date", true);
        writeCell(ConditionUnit, m_data.ReceiptDate, false);
        writeCell(Result, "Test Results", true);
        writeCell(Cold, "Start Date", true);
        writeCell(Ambient, m_data.StartDate, false);
        // The first of these two rows stays empty and parts the headings from the values.
        beginRow();
        beginRow();
        writeCondition("End Point", m_data.EndVolts, "V");
        writeGroups(
            "Temperature", [](const TemperatureGroup &group) { return group.Temperature; }, "°C", true);
        beginRow();
        writeGroups(
            "Sample Size", [](const TemperatureGroup &group) { return QString::number(group.SampleSize); },
            "");

        // Pairs a way of loading the cell with the result that belongs to it. The pointer to
        // member lets one loop body fetch a different average for each row.
        struct Row {
            LoadMode mode;
            const char *condition, *conditionUnit, *result;
            std::optional<double> TemperatureGroup::*value;
            const char *unit;
        };
        using enum LoadMode;
        for (const Row &row :
             {Row{Current, "Discharge Current", "mA", "Average Current", &TemperatureGroup::AverageCurrent,
                  "mA"},
              Row{Load, "Discharge Load", "Ohms", "Average Load", &TemperatureGroup::AverageLoad, "Ohms"},
              Row{Power, "Discharge Power", "mW", "Average Energy", &TemperatureGroup::MaxEnergy, "mWH"}}) {
            beginRow();
            writeCondition(row.condition, m_data.loadText(row.mode, "0.0", "xxxxx"), row.conditionUnit);
            writeGroups(
                row.result, [&](const TemperatureGroup &group) { return textOf(group.*row.value); },
                row.unit);
        }
        beginRow();
        writeCondition("Rated Capacity", m_data.RatedCapacity, "mAh", true);
        writeGroups(
            "Average Capacity", [](const TemperatureGroup &group) { return textOf(group.MaxCapacity); },
            "mAh");
        // The row is boxed in either case and stays blank when UseTo_mA is off, so the table keeps
        // its height.
        beginRow();
        if (m_data.UseTo_mA)
            writeCondition("To " + platform::shownNumber(u"#0.#", m_data.ToPct) + "% Cap",
                           "@ " + platform::shownNumber(u"#0.#", m_data.AtmAh), "mA");
    }

    const THdrData &m_data;
    TMWPrintObject &Prn;
    double m_line = 0;
    double m_bottom = 0; // of the identity
    double m_y = 0;      // of the table's row
};

} // namespace

void PrintTestDemo(const THdrData &data, TMWPrintObject &Prn)
{
    Page(data, Prn).print();
}

} // namespace datamgmt
