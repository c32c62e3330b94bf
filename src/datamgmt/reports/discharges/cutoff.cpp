/*
 * Makes the page that shows, for one cut-off voltage shared by all cells, when each cell came down
 * to it and what it had delivered by then. The data files are gone through twice:
 * chooseCutOffVoltage looks at their beginnings to settle the voltage, and measure then follows
 * each whole file with it. load gathers the results in a SummaryPage, where rows and curves have
 * to be in place before the statistics and the axis are derived from them. CutOffPart gives the
 * loaded page to the text output and to the printer.
 */
#include "datamgmt/discharge/dischargewalk.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/discharges/cells.h"
#include "datamgmt/reports/discharges/dischargereports.h"
#include "datamgmt/reports/discharges/textoutput.h"
#include "formats/datafile/modecodes.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QVBoxLayout>

namespace datamgmt {
namespace {

constexpr char reportName[] = "KVEL Report 003";
constexpr int mostFiles = 15;

constexpr double secondsPerHour = 3600, milli = 1000;

CellHeader headerOf(const formats::THeaderData &header)
{
    return cellHeaderOf(header, {2, 3, 5});
}

// The one that was entered, or else by the voltage of the first cell that tells. 0 for none.
double chooseCutOffVoltage(ReportReading &reading)
{
    double entered = 0;
    bool isFirst = true;
    for (const std::optional<CellBeginning> &cell : reading.readEach<CellBeginning>(cellBeginningOf)) {
        if (!cell)
            continue;
        // An entered voltage is looked for in the first readable file alone; a later file is
        // judged by its OCV.
        if (std::exchange(isFirst, false))
            entered = headerOf(cell->header).TestEndV;
        // The comparisons are strict, from the highest down: an OCV of 3.2 V gives 2.0, one of 3.0
        // V gives 0.9, and one of 1.5 V gives 0, so that the next cell is asked.
        const double voltage = entered > 0       ? entered
                               : cell->OCV > 6   ? 5.6
                               : cell->OCV > 3   ? 2.0
                               : cell->OCV > 1.5 ? 0.9
                                                 : 0;
        if (voltage > 0)
            return voltage;
    }
    // With 0, measure leaves out the three values of the end point.
    return 0;
}

// When the cell has been under load for five minutes.
class EarlyVoltage
{
public:
    void take(const std::optional<TData> &before, const std::optional<TData> &now)
    {
        constexpr double moment = 300; // s
        // Waits for the first pair of records that encloses the moment and keeps to that one.
        // `now` is read without a check, so it has to be set whenever `before` is.
        if (m_voltage || !before || before->LoadTime > moment || now->LoadTime < moment)
            return;
        // A straight line between the two records: 3.00 V at 290 s and 2.90 V at 310 s give a
        // fraction of 0.5 and so 2.95 V. If both stand at exactly 300 s, nothing has passed and
        // the later one counts, which avoids a division by zero.
        const double passed = now->LoadTime - before->LoadTime;
        const double fraction = passed > 0 ? (moment - before->LoadTime) / passed : 1;
        m_voltage = before->Voltage + fraction * (now->Voltage - before->Voltage);
    }
    std::optional<double> voltage() const { return m_voltage; }

private:
    std::optional<double> m_voltage;
};

// Ends with the last record under load: afterwards the cell recovers.
class LoadedCurve
{
public:
    void take(const formats::TTimeData &point, bool isUnderLoad)
    {
        // Points off load wait in m_behind until load returns, so a pause within the discharge is
        // drawn and the tail after it is dropped. They were scaled when they were put there and
        // are copied as they are.
        if (isUnderLoad && !m_behind.isEmpty()) {
            for (const QPointF &each : m_behind.points())
                curve.points.add(each.x(), each.y());
            m_behind = {};
        }
        (isUnderLoad ? curve.points : m_behind).add(point.Capacity * milli, point.Voltage * milli);
    }
    GraphCurve curve;

private:
    CurvePoints m_behind;
};

Result<CellResult> measure(const QString &path, const GoOn &goOn, double CutOffVoltage)
{
    const Result<std::unique_ptr<ReportFile>> file = openOfChannel(path, goOn);
    if (!file)
        return failure(file.error());
    CellResult cell{.header = (*file)->header()};
    std::optional<double> first, atRest;
    DischargeWalk walk(std::span(&CutOffVoltage, 1));
    EarlyVoltage early;
    LoadedCurve curve;
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        if (!first)
            first = point.Voltage;
        if (!atRest && point.Mode == formats::mode::rest && !walk.last()) // later it hasn't recovered
            atRest = point.Voltage;
        // Copied before take() moves the walk on, as the early voltage needs the records on both
        // sides of five minutes.
        const std::optional<TData> before = walk.last();
        walk.take((*file)->reader(), point);
        early.take(before, walk.last());
        curve.take(point, walk.isUnderLoad());
        cell.lastTime = point.DPtTime;
    });
    if (!read)
        return failure(read.error());
    const auto inMilli = [](std::optional<double> value) {
        return value ? std::optional(*value * milli) : std::nullopt;
    };
    // These two places are filled even if nothing was measured; the three that follow are added
    // only if the cut-off was reached, so rows differ in length. 7200 s and 1.25 Ah become 2 h and
    // 1250 mAh.
    cell.values = {inMilli(atRest ? atRest : first), inMilli(early.voltage())};
    if (const EndPoint &end = walk.endPoints().front(); end.Found && walk.last() && CutOffVoltage > 0) {
        const TData reached = end.PlotData();
        for (double value :
             {reached.LoadTime / secondsPerHour, reached.Capacity * milli, reached.Energy * milli})
            cell.values.push_back(value);
    }
    cell.curves.push_back(std::move(curve.curve));
    return cell;
}

// Nothing where they would cut a curve off: the start dialog asks for them in hours, and this axis has mAh.
AxisLimits wholeCurvesOnly(const AxisLimits &limits, const std::vector<GraphCurve> &curves)
{
    const auto isBeyond = [&](const QPointF &point) {
        return point.x() < limits.min || point.x() > limits.max;
    };
    // A single point outside, of any curve, drops the limits for all: with 0 to 20 meant as hours,
    // a curve that runs to 2500 mAh leads to default limits, and the axis then goes by the curves.
    const bool cutsOff = std::ranges::any_of(curves, [&](const GraphCurve &curve) {
        return std::ranges::any_of(curve.points.points(), isBeyond);
    });
    return cutsOff ? AxisLimits() : limits;
}

void fillHeader(SummaryPage &page, const CellHeader &header)
{
    page.header = {{{{{header.TypeCode, "Cell type"},
                      {header.LotNo, "Lot no."},
                      {header.Manufacturer, "Manufacturer"},
                      {dayText(header.ProdDate), "Production date"},
                      {header.Storage, "Storage"}}},
                    {{{header.Load, "Load"},
                      {dayText(header.StartDate), "Discharge begin"},
                      {dayText(header.EndDate), "Discharge end"},
                      {header.Temperature, "Temperature"},
                      {header.TestCode, "Test Code"}}}}};
    page.comment = {header.Comment, "Comment"};
    page.procedure = {header.ProcName + " / " + header.ProcDesc, "Procedure/Description"};
}

SummaryPage load(ReportReading &reading)
{
    const double CutOffVoltage = chooseCutOffVoltage(reading);
    // An empty width makes the frame as wide as the paper. The table is deeper than the default
    // one, to hold five statistics.
    SummaryPage page{.layout = {.width = {},
                                .channelAt = 3.6,
                                .valuesAt = 4.15,
                                .valueColumns = 5,
                                .ruledColumns = {0, 1, 2},
                                .rowsEnd = 4.83,
                                .statisticsAt = 4.85,
                                .tableEnd = 5.68,
                                .labelsReachValues = true},
                     .logos = {"KVEL_Rep003_I1.bmp", "KVEL_Rep003_I2.bmp"}};
    auto cells = reading.readEach<CellResult>(
        [&](const QString &path, const GoOn &goOn) { return measure(path, goOn, CutOffVoltage); });
    const CellHeader header = addCells(page, reading.files, std::move(cells), headerOf);
    giveColors(page.curves);
    // Rows without a channel come first, and equal channels keep their order. The text output is
    // named after the front row, so this order decides its name too.
    std::ranges::stable_sort(page.rows, {}, &SummaryPage::Row::channel);
    fillHeader(page, header);
    page.headings = {{0, 0, "OCV"},
                     {0, 1, "U after 5 min"},
                     {0, 3, "End Voltage (" + platform::shownNumber(u"#.0", CutOffVoltage) + " V)"}};
    for (double column = 0; const char *text : {"[mV]", "[mV]", "t[h]", "Q[mAh]", "W[mWh]"})
        page.headings.push_back({1, column++, text});
    page.statistics = statisticsOf(page.rows, 5);
    page.x = horizontalAxis("Capacity/mAh", wholeCurvesOnly(header.X, page.curves), "#,###", page);
    page.y = {fixedAxis("Voltage/mV", 0, 5000, 500, "#,###")};
    return page;
}

class CutOffPart : public ReportPart
{
public:
    explicit CutOffPart(Shell &shell) : ReportPart(shell)
    {
        auto *content = new QVBoxLayout(this);
        content->setContentsMargins({});
        m_createsText = widgets::checkBox("cbCreateTextOutput", "Create Text Output");
        content->addWidget(m_createsText);
        content->addStretch();
    }

    void print(bool preview, QWidget *parent) override
    {
        const std::optional<SummaryPage> page = loadRecord<SummaryPage>(parent, files(), load);
        if (!page)
            return;
        if (m_createsText->isChecked())
            orComplain(writeTextOutput(*page, asFolder(shell().GeneralSettings.ChartsPath)));
        printReport({.title = reportName, .preview = preview, .parent = parent},
                    [&](printing::TMWPrintObject &Prn) { return printSummaryPage(*page, Prn); });
    }

private:
    QCheckBox *m_createsText;
};

} // namespace

ReportKind cutOffReport()
{
    return {reportName, mostFiles, [](Shell &shell) { return new CutOffPart(shell); }};
}

} // namespace datamgmt
