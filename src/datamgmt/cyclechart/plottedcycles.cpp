/*
 * Reads one data file and turns its half-cycles into the series and table records of a cycle
 * chart. readOn() fills the reader; plot() works on the cycles read so far and leaves the object
 * as it is, so it can run again with other settings. It passes each half-cycle to a LineBuilder,
 * which extends one Line per plotted curve and keeps the charge and discharge state that decides
 * where gaps go, so half-cycles must come in order.
 */
#include "datamgmt/cyclechart/plottedcycles.h"

#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/cyclechart/cyclechart.h"
#include "formats/cyclerange.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {
namespace {

bool isResistance(const TCurveSettings &curve)
{
    return curve.Plotted && cycleCurveOf(curve) == CycleCurve::DCRES;
}

// What the user has set for the file, else what its header says.
float basisOf(const TChartSettings &settings, const TDataFileRec &file, const formats::THeaderData &header)
{
    if (!settings.PlotSpecific)
        return 1;
    const bool byMass =
        settings.PlotSpecificMass || !(settings.PlotSpecificArea || settings.PlotSpecificVolume);
    const auto [own, stored] = byMass                      ? std::pair(file.Spec_Cap, header.Mass)
                               : settings.PlotSpecificArea ? std::pair(file.Area, header.Area)
                                                           : std::pair(file.Volume, header.Volume);
    // A value counts if it is above 0: with Area 0 and a header area of 1.5 the result is 1.5, and
    // with neither it is 1.
    return own > 0 ? own : stored > 0 ? stored : 1;
}

struct Line {
    size_t curve; // of the file
    CycleCurve type;
    int number;
    CycleYChoice unit;
    Values x, y;
    RecordNumbers records;

    void add(double X, double Y, quint32 RecNum)
    {
        x.push_back(X);
        y.push_back(Y);
        records.push_back(RecNum);
    }
};

// Puts the points of one file together, half-cycle by half-cycle.
class LineBuilder
{
public:
    LineBuilder(const TChartSettings &settings, const TDataFileRec &file)
        : m_range(settings.XCapRangeStr), m_usesPCycle(settings.UsePCycle)
    {
        for (size_t i = 0; i < file.curves.size(); ++i) {
            const TCurveSettings &curve = file.curves[i];
            // The settings may list more variables than the file has: with NumOfVar 3, number 4
            // gets no line.
            const bool isAbsent = cycleCurveOf(curve) == CycleCurve::VARiable && curve.Number > file.NumOfVar;
            if (curve.Plotted && !isAbsent)
                lines.push_back({.curve = i,
                                 .type = cycleCurveOf(curve),
                                 .number = curve.Number,
                                 .unit = cycleYChoices()[settings.Y.at(curve.Yaxis).Data]});
        }
        // The inputs come last, also in the legend and in tables.
        std::ranges::stable_partition(lines,
                                      [](const Line &line) { return line.type <= CycleCurve::VARiable; });
    }

    void add(const CycleValues &at, double X)
    {
        // A half-cycle that makes no row is recorded too, as the table may take the first record
        // of a cycle from it. Without UsePCycle, half-cycle 5 makes none and 6 makes one.
        if (at.hasValues() && m_range.holds(at.cycle()))
            tableRecords.push_back({.RecNum = at.halfCycle().RecNum,
                                    .x = X,
                                    .cycle = at.cycle(),
                                    .makesRow = m_usesPCycle || at.halfCycle().HalfCycleNumCalc % 2 == 0});
        bool &isLeftOut = m_isLeftOut[at.isCharge()];
        // Keeps the former state of this kind of half-cycle, so that the first one left out in a
        // row can add gaps and those after it return below.
        const bool wasLeftOut = std::exchange(isLeftOut, !m_range.holds(at.cycle()));
        if (!at.hasValues())
            m_isLeftOut.fill(true);
        if (isLeftOut && wasLeftOut)
            return;
        for (Line &line : lines) {
            // The auxiliary inputs are catalogued as discharge curves, so they get their points at
            // discharges.
            if (infoOf(line.type).ofCharge != at.isCharge())
                continue;
            const std::optional<double> value = valueOf(line, at);
            if (isLeftOut)
                addGap(line, at, X, value.has_value());
            else if (value)
                line.add(X, *value * line.unit.YScale + line.unit.YOffset, at.halfCycle().RecNum);
            else if (line.type > CycleCurve::VARiable) // an input that the test didn't have then
                addGap(line, at, X, true);
        }
    }

    std::vector<Line> lines;
    std::vector<TableRecord> tableRecords;

private:
    // The capacities run on across what the range leaves out between its first and its last cycle.
    void addGap(Line &line, const CycleValues &at, double X, bool hasValue) const
    {
        // An empty line gets no gap, having nothing to cut off. hasValue keeps gaps out of curves
        // that have nothing at this half-cycle; FDCIR to LACIMP are exempt from that, and an input
        // without a value comes here with true, so that its line is cut.
        const bool isCapacity = line.type == CycleCurve::CC || line.type == CycleCurve::DC;
        const bool isMeasuredAtTimes = line.type >= CycleCurve::FDCIR && line.type <= CycleCurve::LACIMP;
        if (!line.x.empty() && (hasValue || isMeasuredAtTimes) && !(isCapacity && m_range.spans(at.cycle())))
            line.add(X, std::numeric_limits<double>::quiet_NaN(), at.halfCycle().RecNum);
    }

    static std::optional<double> valueOf(const Line &line, const CycleValues &at)
    {
        const std::optional<double> value = at.valueOf(line.type, line.number);
        // Without a measurement DCRES is drawn as 0, so its line isn't interrupted for want of a
        // value.
        return line.type == CycleCurve::DCRES ? value.value_or(0) : value;
    }

    const formats::CycleRange m_range;
    const bool m_usesPCycle;
    std::array<bool, 2> m_isLeftOut{}; // of discharges and of charges: the last half-cycle
};

Series seriesOf(Line &line, int file)
{
    return {.file = file,
            .curve = line.curve,
            .x = std::make_shared<const Values>(std::move(line.x)),
            .y = std::make_shared<const Values>(std::move(line.y)),
            .records = std::make_shared<const RecordNumbers>(std::move(line.records))};
}

} // namespace

Result<bool> PlottedCycles::readOn(const TDataFileRec &file, const GoOn &goOn)
{
    // Tells the reader whether DCRES is wanted; a curve that is listed but not plotted doesn't
    // count.
    return m_reader.readOn(std::ranges::any_of(file.curves, isResistance), goOn);
}

FilePlot PlottedCycles::plot(const TDataFileRec &file, const TChartSettings &settings, ShownRange part) const
{
    const FileCycles &cycles = m_reader.cycles();
    const CycleXChoice &X = cycleXChoice(settings.X.Data);
    const double scale = X.quantity == CycleXQuantity::CycleNumber ? 1 : settings.XScale;
    LineBuilder builder(settings, file);
    for (CycleValues at(cycles, {.UsePCycle = settings.UsePCycle,
                                .Accumulated = settings.Accumulated,
                                .basis = basisOf(settings, file, cycles.header),
                                .FadeRateInitCyc = file.FadeRateInitCyc,
                                .DCResStep = file.DCResStep});
         at.next();)
        builder.add(at, at.valueOf(X.quantity) * scale);
    // The table records go out whole: keepPart() below cuts the series alone, and the table limits
    // its rows by itself. If the chart knows 2 inputs of the file and the reader has found 3,
    // hasNewInputs is set.
    FilePlot plot{.series = {},
                  .tableRecords = std::move(builder.tableRecords),
                  .hasNewInputs = cycles.hasNewAux || cycles.NumOfAux > file.NumOfAux};
    for (Line &line : builder.lines) {
        keepPart(part, line.x, line.y, line.records);
        plot.series.push_back(seriesOf(line, file.id));
    }
    return plot;
}

} // namespace datamgmt
