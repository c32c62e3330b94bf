/*
 * Lays the record out on paper from top to bottom: date, header fields, a column for each cell
 * with its voltages and duration, then the ladder. setUp has to run first, since the other methods
 * use its measure, margins and m_right. writeCells creates the columns that writeDuration and
 * writeLadder fill, so it has to precede them. Table rows go through writeRow, which carries the
 * table across page breaks.
 */
#include "datamgmt/reports/endoftest/page.h"

#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/logo.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"

namespace datamgmt {

using namespace printing;

namespace {

// Inches.
constexpr double left = 0.25, top = 0.25, rightMargin = 0.5, bottomMargin = 0.5;
// The tenth cell's column begins at 1.35 + 9 * 0.5 = 5.85.
constexpr double firstCell = 1.35, cellWidth = 0.5;

// Holds references to the record and the print object, so both have to outlive it.
class Page
{
public:
    Page(const TReportData &data, TMWPrintObject &Prn) : m_data(data), Prn(Prn) {}

    void print()
    {
        setUp();
        Prn.SetTopOfPage();
        writeBetween(Prn, left, m_right, Prn.GetYPosition(),
                     platform::formatDateTime(u"d MMMM yyyy", platform::now()), AlignRight);
        writeHeader();
        Prn.NewLines(3);
        writeCells();
        writeDuration();
        writeLadder();
        Prn.PrintGraphic(left, top, ownSize, ownSize, logoNamed("KVEL_Rep001_I1.bmp"));
    }

private:
    // Both numbers are needed. Without them the heading leaves out its rack line, and writeCells
    // adds a row of channel numbers instead.
    bool hasRack() const { return m_data.RackNr > 0 && m_data.BlockNr > 0; }

    void setUp()
    {
        const TFont body{"Times New Roman", 10}, title{"Times New Roman", 12, fsBold};
        // Comes first, so that the sizes asked for and set below are in inches.
        Prn.SetMeasure(mtInches);
        m_right = Prn.GetPageWidth() - rightMargin;
        const double bottom = Prn.GetPageHeight() - bottomMargin;
        Prn.SetMargins(top, bottom, left, m_right);
        // Set only to measure a line: this height places the header and the detail area, and the
        // body font takes over below.
        Prn.SetFontInfo({"Times New Roman", 16, fsBold});
        const double titleLine = Prn.GetLineHeight();
        constexpr double belowTitle = 0.625;
        Prn.SetHeaderInfo(1, 0.6, "BATTERY DISCHARGE TEST", AlignCenter, title);
        if (hasRack())
            Prn.SetHeaderInfo(2, 0.8, QString("Rack: %1,  Block: %2").arg(m_data.RackNr).arg(m_data.BlockNr),
                              AlignCenter, title);
        Prn.SetHeaderDim(left, 0.5, m_right, 1.5 * titleLine + belowTitle, true, 1, clWhite);
        // With a title line of 0.24 inch the header ends at 0.36 + 0.625 = 0.985 and the detail
        // begins at 0.48 + 0.625 = 1.105, half a line lower. The detail also ends half an inch
        // above the lower margin.
        Prn.SetDetailTopBottom(2 * titleLine + belowTitle, bottom - bottomMargin);
        // Has to precede the next line, whose GetLineHeight is meant for the body font.
        Prn.SetFontInfo(body);
        Prn.SetPageNumberInfo(Prn.GetLineHeight(), "Page %d", AlignCenter, true, {"Times New Roman", 8});
        Prn.PrintPageNumbers = true;
        // Lets NextLine begin a new page, which writeRow watches for.
        Prn.SetAutoPaging(true);
        Prn.SetPenColor(clBlack);
        Prn.SetFontColor(clBlack);
    }

    void writeField(double labelAt, double valueAt, const QString &label, const QString &value)
    {
        // The colon begins this far before the value: with valueAt 1.5 it stands at 1.0 from the
        // left margin, which also bounds the label.
        constexpr double colon = 0.5;
        Prn.NextLine();
        const double y = Prn.GetYPosition();
        writeBetween(Prn, left + labelAt, left + valueAt - colon, y, label);
        writeBetween(Prn, left + valueAt - colon, left + valueAt, y, ":");
        writeBetween(Prn, left + valueAt, m_right, y, value);
    }

    void writeHeader()
    {
        const auto identity = [this](const QString &label, const QString &value) {
            writeField(0.1, 1.5, label, value);
        };
        identity("MACHINE ID", m_data.SystemID);
        if (!m_data.DataFileName.isEmpty())
            identity("FILENAME", m_data.DataFileName);
        identity("COMMENT", m_data.Comment);
        identity("TEST DATE",
                 platform::dateTimeText(m_data.StartDate) + " - " + platform::dateTimeText(m_data.EndDate));
        identity("LOT No.", m_data.LOTno);
        identity("TEST CODE", m_data.TestCode);
        identity("STORAGE", m_data.Storage);
        identity("FACTORY", m_data.Factory);
        identity("TYPE CODE", m_data.TypeCode);

        Prn.NewLines(2);
        writeBetween(Prn, left + 0.1, m_right, Prn.GetYPosition(), "PATTERN");
        const auto pattern = [this](const QString &label, const QString &value) {
            writeField(0.25, 2.5, label, value);
        };
        pattern("Load Value", m_data.LoadStr);
        pattern("DISCHARGE SCHEDULE", m_data.DisChSch);
        pattern("TEST END VOLTAGE", platform::shownNumber(m_data.TestEndV, 2) + "  volt");
        pattern("TEST TEMPERATURE", platform::shownNumber(m_data.TestTemp, 2));
        pattern("SAMPLE RATE", platform::shownNumber(m_data.SampleRate, 2));
    }

    // A row of the table: a label, and what `text` gives for each cell.
    void writeRow(const QString &label, const std::function<QString(const TCellReading &)> &text)
    {
        const int page = Prn.CurrentPageNumber();
        Prn.NextLine();
        // NextLine has begun a new page, where nothing tells yet which cell a column belongs to.
        // So the cell numbers are repeated before the row itself.
        if (Prn.CurrentPageNumber() != page) {
            writeBoxes("Cell No.", &TCellReading::slot);
            Prn.NewLines(2);
        }
        // Read only now, since the repeated heading has moved the position.
        const double y = Prn.GetYPosition();
        writeInColumn(Prn, 1, y, label);
        // Column 1 holds the label, so reading 0 stands in column 2.
        for (size_t i = 0; i < m_data.Readings.size(); ++i)
            writeInColumn(Prn, int(i) + 2, y, text(m_data.Readings[i]), AlignRight);
    }

    // The number comes as a pointer to member, so that slots and channels share one drawing. It
    // stays on the current line; moving on is left to the caller.
    void writeBoxes(const QString &label, int TCellReading::*number)
    {
        const double y = Prn.GetYPosition();
        writeInColumn(Prn, 1, y, label);
        for (size_t i = 0; i < m_data.Readings.size(); ++i) {
            const int column = int(i) + 2;
            Prn.DrawBox(Prn.GetColumnLeft(column), y, Prn.GetColumnRight(column), y + Prn.GetLineHeight(), 1);
            writeInColumn(Prn, column, y, QString::number(m_data.Readings[i].*number), AlignCenter);
        }
    }

    void writeCells()
    {
        // The label column is 1.0 wide and ends at 0.35 + 1.0 = 1.35, where the first cell begins.
        Prn.CreateColumn(1, 0.35, firstCell - 0.35);
        for (size_t i = 0; i < m_data.Readings.size(); ++i)
            Prn.CreateColumn(int(i) + 2, firstCell + cellWidth * double(i), cellWidth);
        Prn.NextLine();
        writeBoxes("Cell No.", &TCellReading::slot);
        if (!hasRack()) {
            Prn.NextLine();
            writeBoxes("Channel No.", &TCellReading::Channel);
        }
        Prn.NewLines(2);
        const auto volts = [](std::optional<double> value) {
            // A voltage that wasn't measured leaves its place blank instead of showing 0.
            return value ? platform::shownNumber(*value, 3) : QString();
        };
        writeRow("   O.C. (V)", [&](const TCellReading &cell) { return volts(cell.OCV); });
        writeRow("   C.V. (V)", [&](const TCellReading &cell) { return volts(cell.CCV); });
    }

    void writeDuration()
    {
        const bool isCounted = m_data.ReportType == ReportType::Cycles;
        // Relies on the order of ReportType, in which Hours and Days follow Cycles.
        const bool isLong = m_data.ReportType > ReportType::Cycles;
        double sum = 0;
        int measured = 0;
        Prn.NextLine();
        // The function also gathers the sum, since writeRow calls it once for each reading. The
        // mean therefore has to be written after this row.
        writeRow("   DURATION", [&](const TCellReading &cell) {
            const std::optional<double> value = valueOf(cell.atTestEnd, m_data.ReportType);
            sum += value.value_or(0);
            // Cells that never came down to the test end voltage don't count: 10, 12 and nothing
            // give a mean of 11.
            measured += value.has_value();
            return value ? platform::shownNumber(*value, isCounted ? 0 : 1) : QString();
        });
        Prn.NextLine();
        const double y = Prn.GetYPosition();
        writeInColumn(Prn, 1, y, QString("     MEAN (%1)").arg(unitOf(m_data.ReportType)));
        // Guards the division when no cell was measured; the label then stands alone. The mean
        // goes under the last cell: 4 readings fill columns 2 to 5, so it stands in column 5. For
        // hours and days it has one decimal more than the row above.
        if (measured > 0)
            writeInColumn(Prn, int(m_data.Readings.size()) + 1, y,
                          platform::shownNumber(sum / measured, isCounted ? 0
                                                                : isLong  ? 2
                                                                          : 1),
                          AlignRight);
    }

    void writeLadder()
    {
        Prn.NewLines(2);
        // One index serves the ladder and the levels of each cell, which are equally long.
        for (size_t level = 0; level < m_data.shownLevels(); ++level)
            writeRow(levelText(m_data.ladder[level], m_data.ReportType), [&](const TCellReading &cell) {
                return levelValueText(cell.levels[level], m_data.ReportType);
            });
    }

    const TReportData &m_data;
    TMWPrintObject &Prn;
    double m_right = 0;
};

} // namespace

void PrintEndOfTestReport(const TReportData &data, TMWPrintObject &Prn)
{
    Page(data, Prn).print();
}

} // namespace datamgmt
