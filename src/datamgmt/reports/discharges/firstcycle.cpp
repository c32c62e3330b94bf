/*
 * Shows the first charge and discharge of each cell, with the whole course of its voltage and
 * current as a chart. measure goes through a file twice: takeHalfCycles reads durations and the
 * discharged capacity from the half cycles, and after a reset the points give the curves and the
 * highest currents. load puts the results on a page whose two vertical axes belong to the two
 * curves of each cell.
 */
#include "datamgmt/reports/discharges/cells.h"
#include "datamgmt/reports/discharges/dischargereports.h"
#include "platform/time/datetime.h"

namespace datamgmt {
namespace {

constexpr double minutesPerHour = 60, secondsPerHour = 3600;

// Nothing of a charge or a discharge that the file doesn't hold.
struct FirstCycle {
    std::optional<double> ChgI, ChgT, DisI, DisT, DisC; // A, hours and Ah
};

void takeHalfCycles(FirstCycle &cycle, formats::TReadDataFile &reader)
{
    formats::THalfCycleData half;
    // Stops once the number has reached 2 or no further half cycle is delivered, so a shorter file
    // leaves its fields empty. A TimeAct of 90 gives 1.5 hours.
    while (half.HalfCycleNumCalc < 2 && reader.LoadNextHalfCycleData(half) == formats::Delivered) {
        const double hours = half.TimeAct / minutesPerHour;
        if (half.HCMode == formats::TModeType::D) {
            cycle.DisC = half.Capacity;
            cycle.DisT = hours;
        } else {
            // Whatever isn't a discharge counts as the charge.
            cycle.ChgT = hours;
        }
    }
}

Result<CellResult> measure(const QString &path, const GoOn &goOn)
{
    const Result<std::unique_ptr<ReportFile>> file = openOfChannel(path, goOn);
    if (!file)
        return failure(file.error());
    CellResult cell{.header = (*file)->header()};
    formats::TReadDataFile &reader = (*file)->reader();
    reader.askWhileReading([&] { return goOn(reader.GetProgress()); });
    FirstCycle cycle;
    takeHalfCycles(cycle, reader);
    // The half cycles have moved the reader on, and the points are wanted from the beginning.
    reader.ResetFile();

    GraphCurve voltage{.color = printing::clBlue}, current{.color = printing::clRed, .axis = 1};
    qint32 halfCycle = 1;
    std::optional<int> firstCycle; // a procedure of a regime may go on counting
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        reader.LoadCycleNum(halfCycle);
        const int now = formats::cycleOfHalfCycle(halfCycle);
        // The first point sets what counts as the first cycle: if the numbers begin at 5, the
        // maxima are taken from cycle 5. The curves take the points of all cycles.
        if (!firstCycle)
            firstCycle = now;
        const bool isOfFirst = now == *firstCycle;
        const double hours = point.TestTime / secondsPerHour;
        const bool discharges = point.MainMode == 'D';
        voltage.points.add(hours, point.Voltage);
        // Discharge is drawn below zero, whereas DisI keeps the current as the file has it.
        current.points.add(hours, discharges ? -point.Current : point.Current);
        // The optional stays empty until a point of its kind turns up, so a missing charge isn't
        // shown as 0 A.
        if (isOfFirst && discharges)
            cycle.DisI = std::max(cycle.DisI.value_or(0), point.Current);
        else if (isOfFirst && point.MainMode == 'C')
            cycle.ChgI = std::max(cycle.ChgI.value_or(0), point.Current);
        cell.lastTime = point.DPtTime;
    });
    if (!read)
        return failure(read.error());
    // In the order of the headings that load sets.
    cell.values = {cycle.ChgI, cycle.ChgT, cycle.DisI, cycle.DisT, cycle.DisC};
    cell.curves = {std::move(voltage), std::move(current)};
    return cell;
}

SummaryPage load(ReportReading &reading)
{
    SummaryPage page{.layout = {.ruledColumns = {0}, .hasTallLogo = true},
                     .logos = {"KVEL_Rep005_I1.bmp", "KVEL_Rep005_I2.bmp"},
                     .hasEndVoltages = false,
                     .decimals = 2};
    const CellHeader header = addCells(page, reading.files, reading.readEach<CellResult>(measure),
                                       [](const formats::THeaderData &from) {
                                           return cellHeaderOf(from, {3, 7});
                                       });
    const auto dateText = [](platform::DateTime date) {
        return platform::formatDateTime(u"MMM-dd-yyyy", date);
    };
    // The tall logo covers the fifth column, so both rows leave their last field empty.
    page.header = {{{{{header.SerialNo, "Serial Number"}, {header.SpecCap, "Specified Capacity"}}},
                    {{{header.TestUnit, "Test Unit"},
                      {dateText(header.StartDate), "Discharge begin"},
                      {dateText(header.EndDate), "Discharge end"},
                      {dateText(platform::now()), "Report date"}}}}};
    page.comment = {header.Comment, "Battery Description"};
    page.procedure = {header.ProcName + " / " + header.ProcDesc, "Procedure/Description"};
    for (double column = 0;
         const char *text : {"Chg I [A]", "Chg T [h]", "Dis I [A]", "Dis T [h]", "Dis C [Ah]"})
        page.headings.push_back({1, column++, text});
    page.statistics = statisticsOf(page.rows, 2);
    page.x = horizontalAxis("Time/h", header.X, "#,##0.0", page);
    page.y = {verticalAxis("Voltage/V", header.Y, 0.1, "#,##0.0", page),
              verticalAxis("Current/A", header.Y2, 0.1, "#,##0.00", page, 1)};
    return page;
}

} // namespace

ReportKind firstCycleReport()
{
    return kindOf<SummaryPage>({"KVEL Report 005", 10, load, printSummaryPage});
}

} // namespace datamgmt
