/*
 * Prints a voltage chart for each battery, two to a letter page, with a heading above and a line
 * of totals below. The summaries are loaded first, in their form for charts, and then handed to
 * the writer, which sets up the page and places each chart by its top edge. Times arrive in
 * seconds and are turned into minutes for the axis, the curve and the totals.
 */
#include "datamgmt/reports/batteries/batteryreports.h"
#include "datamgmt/reports/batteries/cellsummary.h"
#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {

using namespace printing;

namespace {

constexpr double secondsPerMinute = 60;

// 125 minutes become "2hr5min" and 45 become "45min". A number that cannot be rounded counts as 0.
QString FormatDuration(double minutes)
{
    constexpr qint64 minutesPerHour = 60;
    const qint64 whole = platform::roundTo(minutes).value_or(0);
    QString text;
    if (minutes >= minutesPerHour)
        text = QString("%1hr").arg(whole / minutesPerHour);
    return text + QString("%1min").arg(minutes >= minutesPerHour ? whole % minutesPerHour : whole);
}

// `top` and all else in inches.
void printChart(const TCellSummary &cell, TMWPrintObject &Prn, double top)
{
    constexpr double left = 0.2, right = 8.3, summaryAt = 5.1;
    const double minutes = cell.MaxTime / secondsPerMinute;
    Prn.SetFontInfo({"Arial", 9, fsBold, clGreen});
    writeBetween(Prn, left, right, top + 0.1,
                 cell.Model + ", serial # " + cell.Serial + ", "
                     + platform::dateText(platform::dateOf(cell.StartDate)),
                 AlignCenter);

    constexpr double labelEvery = 10; // minutes
    // Ends at the next multiple of ten above the duration: 43 gives 50, and 50 gives 60. Even a
    // duration of 0 leaves an axis of ten minutes, never one without length.
    GraphAxis time = fixedAxis("Time/min", 0, std::floor((minutes + labelEvery) / labelEvery) * labelEvery,
                               labelEvery, "#,##0");
    time.titleColor = clGreen;
    GraphAxis voltage = fixedAxis("Voltage/V", 10, 20, 1, "#,##0");
    voltage.titleColor = clBlue;
    GraphCurve curve{.color = clBlue};
    // The points are stored in seconds and must be converted to match the axis.
    for (const QPointF &point : cell.voltage.points())
        curve.points.add(point.x() / secondsPerMinute, point.y());
    // The plot ends at 4.55 below the top, which leaves room for the totals at 5.1 within the 5.5
    // inches of a chart.
    const QRectF plot(QPointF(left + 0.7, top + 0.35), QPointF(right - 0.2, top + 4.55));
    const ReportGraph graph(Prn, layoutInInches(plot), time, {voltage});
    graph.drawFrame();
    graph.drawCurves({curve});

    Prn.SetFontInfo({"Arial", 10, {}, clRed});
    writeBetween(Prn, left, right, top + summaryAt,
                 platform::shownNumber(cell.MPV, 1) + "V at midpoint, "
                     + platform::shownNumber(cell.Capacity, 3) + " AH, "
                     + platform::shownNumber(cell.Energy, 3) + " WH, " + FormatDuration(minutes),
                 AlignCenter);
}

std::vector<TCellSummary> load(ReportReading &reading)
{
    return readBatteries(reading, SummaryUse::Chart);
}

Result<void> write(const std::vector<TCellSummary> &batteries, TMWPrintObject &Prn)
{
    Prn.SetPaperSize(PAPER_LETTER);
    Prn.SetOrientation(poPortrait);
    Prn.SetMeasure(mtInches);
    Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
    constexpr size_t onPage = 2;
    constexpr double top = 0.05, height = 5.5;
    for (size_t i = 0; i < batteries.size(); ++i) {
        // Breaks the page before the third battery, the fifth and so on. The test for i > 0 avoids
        // an empty first page.
        if (i > 0 && i % onPage == 0)
            Prn.NewPage();
        // The remainder picks the half of the page: the battery at index 2 starts at 0.05 again,
        // the one at index 3 at 5.55.
        printChart(batteries[i], Prn, top + height * double(i % onPage));
    }
    return {};
}

} // namespace

ReportKind batteryChartReport()
{
    return kindOf<std::vector<TCellSummary>>({"KVEL Report 006", 10, load, write});
}

} // namespace datamgmt
