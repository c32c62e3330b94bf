/*
 * Shows when each cell came down to three end voltages, and what it had delivered by then.
 * chooseEndVoltages settles the voltages from the first readable file, and measure follows each
 * file with them, so all rows can share the headings. In load the header may take its axis limits
 * from a scale file before the axes are made, and the curves have to be on the page by then.
 */
#include "datamgmt/discharge/dischargewalk.h"
#include "datamgmt/reports/discharges/cells.h"
#include "datamgmt/reports/discharges/dischargereports.h"
#include "datamgmt/reports/discharges/scalefile.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

constexpr double secondsPerHour = 3600, milli = 1000;

using EndVoltages = std::array<double, 3>;

// Each set is 1.4, 1.2 and 1.0 taken once, twice, three or six times. A first voltage of 8.0 V
// gives the set from 8.4, 4.1 V the one from 4.2, 3.0 V the one from 2.8 and 1.5 V the lowest.
EndVoltages endVoltagesFor(double voltage)
{
    if (voltage >= 8)
        return {8.4, 7.2, 6.0};
    if (voltage >= 4)
        return {4.2, 3.6, 3.0};
    constexpr double twoCells = 2.667;
    return voltage >= twoCells ? EndVoltages{2.8, 2.4, 2.0} : EndVoltages{1.4, 1.2, 1.0};
}

Result<CellResult> measure(const QString &path, const GoOn &goOn, const EndVoltages &EndV)
{
    const Result<std::unique_ptr<ReportFile>> file = openOfChannel(path, goOn);
    if (!file)
        return failure(file.error());
    CellResult cell{.header = (*file)->header()};
    GraphCurve curve;
    DischargeWalk walk(EndV);
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        walk.take((*file)->reader(), point);
        curve.points.add(point.TestTime / secondsPerHour, point.Voltage);
        cell.lastTime = point.DPtTime;
    });
    if (!read)
        return failure(read.error());
    // Three values for each voltage, found or not: if the second isn't reached, columns 3 to 5
    // stay blank and the third keeps its place. A TestTime of 5400 s gives 1.5 h.
    for (const EndPoint &point : walk.endPoints()) {
        const TData reached = point.PlotData();
        for (double value :
             {reached.TestTime / secondsPerHour, reached.Capacity * milli, reached.Energy * milli})
            cell.values.push_back(point.Found && walk.last() ? std::optional(value) : std::nullopt);
    }
    cell.curves.push_back(std::move(curve));
    return cell;
}

// Of the first file that can be read.
EndVoltages chooseEndVoltages(ReportReading &reading)
{
    for (const std::optional<CellBeginning> &cell : reading.readEach<CellBeginning>(cellBeginningOf)) {
        if (!cell)
            continue;
        const EndVoltages entered = cellHeaderOf(cell->header, {3}).EndV;
        // All zeros mean that none were entered; a single entered voltage is enough to keep the
        // set as it is.
        return entered == EndVoltages() ? endVoltagesFor(cell->voltage) : entered;
    }
    return {};
}

void fillHeader(SummaryPage &page, const CellHeader &header)
{
    page.header = {{{{{header.TypeCode, "Type code"},
                      {header.IECno, "IEC no."},
                      {header.Manufacturer, "Manufacturer"},
                      {dayText(header.ProdDate), "Production date"},
                      {header.Storage, "Storage"}}},
                    {{{header.TestUnit, "Test Unit"},
                      {dayText(header.StartDate), "Discharge begin"},
                      {dayText(header.EndDate), "Discharge end"},
                      {header.Temperature, "Temperature"},
                      {header.Humidity, "Humidity"}}}}};
    page.comment = {header.Comment, "Comment"};
    page.procedure = {header.ProcName + " / " + header.ProcDesc, "Procedure/Description"};
}

SummaryPage load(ReportReading &reading)
{
    const EndVoltages EndV = chooseEndVoltages(reading);
    SummaryPage page{.layout = {.ruledColumns = {0, 3, 6}},
                     .logos = {"KVEL_Rep002_I1.bmp", "KVEL_Rep002_I2.bmp"}};
    auto cells = reading.readEach<CellResult>(
        [&](const QString &path, const GoOn &goOn) { return measure(path, goOn, EndV); });
    const CellHeader header =
        addCells(page, reading.files, std::move(cells), [&](const formats::THeaderData &from) {
            CellHeader own = cellHeaderOf(from, {3});
            if (own.kind == 0)
                return own;
            // A scale file that can't be used is noted, and the page goes on with the limits of
            // the header.
            if (const Result<void> taken = takeScaleFile(own); !taken)
                reading.note(taken.error());
            return own;
        });
    giveColors(page.curves);
    fillHeader(page, header);
    // i counts on through the inner loop, so the voltages stand at columns 1, 4 and 7, each over
    // the middle of its three.
    for (int i = 0; double voltage : EndV) {
        page.headings.push_back({0, i + 1.0, platform::shownNumber(voltage, 2) + " V"});
        for (const char *text : {"t [h]", "Q [mAh]", "A [mWh]"})
            page.headings.push_back({1, double(i++), text});
    }
    page.statistics = statisticsOf(page.rows, 2);
    page.x = horizontalAxis("Time/h", header.X, "#,##0", page);
    page.y = {verticalAxis("Voltage/V", header.Y, 0.1, "#,##0.0", page)};
    return page;
}

} // namespace

ReportKind threeVoltagesReport()
{
    return kindOf<SummaryPage>({"KVEL Report 002", 10, load, printSummaryPage});
}

} // namespace datamgmt
