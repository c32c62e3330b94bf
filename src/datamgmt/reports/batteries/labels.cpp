/*
 * Fills in a preprinted label for each battery: the course of its voltage as black bars, then its
 * identity, capacity and verdict at fixed places. The batteries are all read first, with voltages
 * rounded to classes, and each is then drawn as a separate print job. Equal neighbouring voltages
 * are joined into one bar, which is why the rounding matters. A flag shared by the jobs stops the
 * print dialog once a label has been printed.
 */
#include "datamgmt/reports/batteries/batteryreports.h"
#include "datamgmt/reports/batteries/cellsummary.h"
#include "datamgmt/reports/paper/fitting.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {

using namespace printing;

namespace {

constexpr char reportName[] = "KVEL Report 004";
constexpr int mostFiles = 255;

// Multiples of 0.2 are not exact in binary, so a voltage meant to equal a limit may lie a hair
// beside it. Comparisons allow for this much.
constexpr double rounding = 1e-6; // V

// Millimetres, on a form that is already printed.
class Label
{
public:
    Label(const TCellSummary &cell, TMWPrintObject &Prn) : m_cell(cell), Prn(Prn) {}

    void print()
    {
        Prn.SetPaperSize(TBA2);
        Prn.SetOrientation(poPortrait);
        Prn.SetMeasure(mtMM);
        Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
        Prn.SetFontInfo({"Arial", 12});
        Prn.SetPenColor(clBlack);
        // Black for the bars; it turns white only after they and the small cross at the plot's
        // left edge are drawn.
        Prn.SetBrushColor(clBlack);
        drawVoltage();
        Prn.DrawLine(plotLeft, 63, plotLeft, 65, 1);
        Prn.DrawLine(plotLeft - 1, 64, plotLeft + 1, 64, 1);
        Prn.SetBrushColor(clWhite);
        writeTexts();
    }

private:
    static constexpr double plotLeft = 10.85, plotWidth = 173;

    // A bar at each voltage for as long as it lasted.
    void drawVoltage()
    {
        // Maps volts to millimetres down the page: 10 V lies at 63.67 and 16 V at 16.27. A bar is
        // 1.58 high, just the 0.2 V of one class, so bars of neighbouring classes touch.
        constexpr double perVolt = -7.9, atNoVolts = 142.67, halfBar = 0.79, narrowest = 0.05;
        // Millimetres per second. A duration of 0 would divide by zero, so the scale is then 1.
        const double scale = m_cell.MaxTime > 0 ? plotWidth / m_cell.MaxTime : 1;
        const auto isShown = [](const QPointF &point) {
            return point.y() > lowestOnLabel - rounding && point.y() < highestOnLabel + rounding;
        };
        // The least width is turned into seconds: at 3460 s the scale is 0.05 mm/s, and 0.05 mm
        // correspond to 1 s.
        const std::vector<QPointF> points = thinned(m_cell.voltage.points(), narrowest / scale);
        // A run ends when the voltage changes, when time jumps back, or at the last point. Its bar
        // reaches to the point that ended it, and the next run starts there. The points (0, 12.4),
        // (10, 12.4), (20, 12.2), (30, 12.2) give a bar at 12.4 from 0 to 20 and one at 12.2 from
        // 20 to 30.
        for (size_t first = 0, i = 1; i < points.size(); ++i) {
            const bool goesOn = i + 1 < points.size() && points[i].y() == points[first].y()
                                && points[i + 1].x() >= points[i].x();
            if (goesOn)
                continue;
            // Records after MaxTime would run past the plot. Both ends are cut at its width, and a
            // bar wholly beyond it then has no length and is skipped below.
            const double from = std::min(points[first].x() * scale, plotWidth);
            const double to = std::min(points[i].x() * scale, plotWidth);
            const double y = points[first].y() * perVolt + atNoVolts;
            if (isShown(points[first]) && to > from) // a further step begins at the left again
                Prn.FillRect(plotLeft + from, y - halfBar, plotLeft + to, y + halfBar);
            first = i;
        }
    }

    // The percentage needs a demanded capacity other than 0, by which it divides: 9.5 Ah of 10 are
    // 95 %.
    QString capacityText() const
    {
        QString text = platform::shownNumber(m_cell.Capacity, 2) + " Ah";
        if (m_cell.demands && m_cell.demands->MinCap != 0)
            text +=
                ";     " + platform::shownNumber(m_cell.Capacity * 100 / m_cell.demands->MinCap, 0) + " %";
        return text;
    }

    // The plateau voltage alone decides, and one equal to the demand passes. Without demands the
    // field stays blank.
    QString verdict() const
    {
        if (!m_cell.demands)
            return {};
        return m_cell.PlateauVoltage > m_cell.demands->MinPlateauV - rounding ? "OK" : "Fail";
    }

    void writeTexts()
    {
        constexpr double gap = 2, upper = 72.58, lower = 81.22;
        const double right = Prn.GetPageWidth();
        // Each field stops 2 mm before the next one begins, so neighbouring texts do not run
        // together.
        const auto write = [&](double from, double to, double y, const QString &text) {
            writeBetween(Prn, from, to - gap, y, text);
        };
        write(24.7, 60, upper, m_cell.Model);
        write(60, 91, upper, m_cell.Serial);
        write(91, 130, upper, platform::dateText(platform::dateOf(m_cell.StartDate)));
        write(130, 157, upper, platform::formatMask(u"000", m_cell.TestStation));
        write(157, right, upper, m_cell.Load);
        write(26.7, 80, lower, capacityText());
        write(80, 122, lower, verdict());
        write(122, right, lower, m_cell.Operator);
    }

    const TCellSummary &m_cell;
    TMWPrintObject &Prn;
};

class LabelPart : public FileListPart
{
public:
    using FileListPart::FileListPart;

    // Each label is a job of its own. Once one is printed, the others follow without a question.
    void print(bool preview, QWidget *parent) override
    {
        const auto batteries =
            loadRecord<std::vector<TCellSummary>>(parent, files(), [](ReportReading &reading) {
                return readBatteries(reading, SummaryUse::Label);
            });
        bool isPrinted = false;
        // If loading gives nothing, the list is empty and no job starts.
        for (const TCellSummary &cell : batteries.value_or(std::vector<TCellSummary>())) {
            const auto write = [&](TMWPrintObject &Prn) -> Result<void> {
                // Only a finished print sets the flag. Until then the next label shows the dialog
                // again.
                Prn.AfterPrint = [&] { isPrinted = true; };
                Label(cell, Prn).print();
                return {};
            };
            printReport(
                {.title = reportName, .preview = preview, .showPrintDialog = !isPrinted, .parent = parent},
                write);
        }
    }
};

} // namespace

ReportKind labelReport()
{
    return {reportName, mostFiles, [](Shell &shell) { return new LabelPart(shell); }};
}

} // namespace datamgmt
