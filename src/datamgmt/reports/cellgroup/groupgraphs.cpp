/*
 * Draws the graphs of a group report, each on a page of its own. Every drawing method gathers a
 * heading, axes, curves and voltage levels in a Graph and hands it to draw, which begins the page,
 * writes the texts and draws the frame, levels, curves and legend. Cells that couldn't be read are
 * left out of curves, ranges and counts. The pages are turned, so texts run along the long edge of
 * the paper and their positions are given across it.
 */
#include "datamgmt/reports/cellgroup/groupgraphs.h"

#include "datamgmt/reports/cellgroup/grouppages.h"
#include "datamgmt/reports/cellgroup/groupsheet.h"
#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

using Settings = GroupSettings;
using Cell = GroupReport::Cell;

// The factor turns the x values into the unit of the axis and leaves y alone. The legend is the
// serial filled up to five digits, 7 becoming 00007.
GraphCurve curveOf(const Cell &cell, const CurvePoints &points, double factor = 1)
{
    GraphCurve curve{.legend = platform::formatMask(u"00000", cell.Serial), .color = cell.Color};
    for (const QPointF &point : points.points())
        curve.points.add(point.x() * factor, point.y());
    return curve;
}

// Holds references only and lives for a single call of drawGroupGraphs.
class Graphs
{
public:
    Graphs(const GroupReport &report, GroupSheet &sheet)
        : m_report(report), m_settings(report.settings), m_scaling(report.settings.scaling), m_sheet(sheet)
    {}

    void drawAll()
    {
        for (size_t VCO = 0; VCO < m_report.VCOs.size(); ++VCO)
            drawMedian(VCO);
        drawOverTime();
        drawTemperature();
        drawCounted(Settings::Capacity, "Capacity", &MeasuredCell::Qmax, &MeasuredCell::overCapacity);
        drawCounted(Settings::Energy, "Energy", &MeasuredCell::Emax, &MeasuredCell::overEnergy);
        // Uses the same total and points as Capacity; the column alone makes drawCounted divide by
        // the mass.
        drawCounted(Settings::SpecificCapacity, "Specific Capacity", &MeasuredCell::Qmax,
                    &MeasuredCell::overCapacity);
    }

private:
    // Levels are values on the y axis, here the cut-off voltages; a graph without them leaves the
    // list empty.
    struct Graph {
        QString heading;
        GraphAxis x, y;
        std::vector<GraphCurve> curves;
        std::vector<double> levels;
        bool hasLegend = true;
    };

    const QString &common(Settings::CommonRow row) const { return m_settings.common[size_t(row)]; }
    // Ends in a comma and spaces because the callers append the name of the cell or group.
    QString conditions() const
    {
        return common(Settings::DischargeTemperature) + ", " + common(Settings::NominalDrainTime) + ",  ";
    }
    QString groupHeading() const
    {
        // With ten cells of which one couldn't be read, the heading says 9 Cell Group.
        const auto measured =
            std::ranges::count_if(m_report.cells, [](const Cell &cell) { return cell.measured.has_value(); });
        return conditions() + QString("%1 Cell Group").arg(measured);
    }

    // Calls valueOf for measured cells only, so it may dereference cell.measured. Starts from 0,
    // which is also the result when no cell was measured.
    template<typename ValueOf>
    double highest(ValueOf valueOf) const
    {
        double value = 0;
        for (const Cell &cell : m_report.cells) {
            if (cell.measured)
                value = std::max(value, double(valueOf(cell)));
        }
        return value;
    }
    GraphAxis timeAxis() const
    {
        // The longest time of the whole group, also on the pages of the median cells, so that all
        // graphs over time begin with the same range.
        const double longest = highest([](const Cell &cell) { return cell.measured->Tmax; });
        return m_scaling.axis(scaledX("Time (h)", 0, longest), Settings::Time);
    }
    GraphAxis potentialAxis(const QString &title, double OCV) const
    {
        return m_scaling.axis(scaledY(title, 0, OCV), Settings::Potential);
    }
    GraphAxis potentialAxis() const
    {
        return potentialAxis("Potential (V)", highest([](const Cell &cell) { return cell.measured->OCV; }));
    }

    void drawMedian(size_t VCO)
    {
        // No cell was discharged down to this voltage, so its page is left out.
        const Cell *median = m_report.medianAt(VCO);
        if (!median)
            return;
        const double voltage = m_report.VCOs[VCO];
        const QString title = "Potential (V) | Vco (V) = " + platform::shownNumber(u"0.###", voltage);
        // medianAt returns only cells with a result at this voltage, so measured is set here. The
        // potential goes up to the cell's own OCV, not to the highest of the group.
        draw({.heading = conditions() + "Median Cell " + platform::formatMask(u"00000", median->Serial),
              .x = timeAxis(),
              .y = potentialAxis(title, median->measured->OCV),
              .curves = {curveOf(*median, median->measured->overTime)},
              .levels = {voltage}});
    }

    void drawOverTime()
    {
        Graph graph{
            .heading = groupHeading(), .x = timeAxis(), .y = potentialAxis(), .levels = m_report.VCOs};
        for (const Cell &cell : m_report.cells) {
            if (cell.measured)
                graph.curves.push_back(curveOf(cell, cell.measured->overTime));
        }
        draw(graph);
    }

    // Of the cell that took longest.
    void drawTemperature()
    {
        constexpr double below = 6, above = 5.5, usualMin = 18, usualMax = 30;
        const Cell *longest = nullptr;
        // Of cells with equal times the first one stays, as the comparison is strict.
        for (const Cell &cell : m_report.cells) {
            if (cell.measured && (!longest || cell.measured->Tmax > longest->measured->Tmax))
                longest = &cell;
        }
        Graph graph{.heading = groupHeading(), .x = timeAxis(), .hasLegend = false};
        double min = usualMin, max = usualMax;
        // A mean of 21.4 is rounded to 21 and gives a range from 15 to 26.5. Without a mean the
        // page is still drawn, empty and with the usual range.
        if (longest && longest->measured->meanTemperature) {
            const double mean = std::nearbyint(*longest->measured->meanTemperature);
            min = mean - below;
            max = mean + above;
            graph.curves.push_back(curveOf(*longest, longest->measured->temperature));
            // There is no legend and only one curve, so the cell's own colour would tell nothing.
            graph.curves.back().color = printing::clRed;
        }
        // Set last, because its range depends on the mean found above.
        graph.y = m_scaling.axis(scaledY("Temperature (^{o}C)", min, max), Settings::Temperature);
        draw(graph);
    }

    // One method for three graphs: the column chooses unit and scale, and the member pointers
    // choose the total that sets the range and the points that are drawn.
    void drawCounted(int column, const QString &name, double MeasuredCell::*total,
                     CurvePoints MeasuredCell::*points)
    {
        const double unit = m_scaling.unitFactor(column);
        // With a unit factor of 1000 and a mass of 20 g the factor is 50, so 2 Ah end at 100. The
        // division relies on makeReport, which lets no mass of 0 through.
        const auto factorOf = [=](const Cell &cell) {
            return column == Settings::SpecificCapacity ? unit / cell.PAMass : unit;
        };
        // Uses the same factor as the curves; otherwise the axis would not fit them.
        const double most =
            highest([&](const Cell &cell) { return (*cell.measured).*total * factorOf(cell); });
        const QString title = name + " (" + m_scaling.cell(ScaleTable::Units, column) + ')';
        Graph graph{.heading = groupHeading(),
                    .x = m_scaling.axis(scaledX(title, 0, most), column),
                    .y = potentialAxis(),
                    .levels = m_report.VCOs};
        for (const Cell &cell : m_report.cells) {
            if (cell.measured)
                graph.curves.push_back(curveOf(cell, (*cell.measured).*points, factorOf(cell)));
        }
        draw(graph);
    }

    enum Place { Begin, Middle, End };

    // Along the page's long edge, from its lower end.
    void writeAlong(double across, const QString &text, Place place, double width)
    {
        // Has to agree with the plot in draw, which begins at 31 and is 207 long, thus ends at
        // 238.
        constexpr double plotTop = 31, plotBottom = 238;
        printing::TMWPrintObject &Prn = m_sheet.Prn;
        const FittedText fitted(Prn, text, width);
        const double length = fitted.width();
        // The text runs from its beginning towards smaller values. One 50 long starts at 238 for
        // Begin, at 81 for End and at 159.5 for Middle, where it covers 109.5 to 159.5 around the
        // centre 134.5.
        const double begin = place == Begin    ? plotBottom
                             : place == Middle ? (plotTop + plotBottom + length) / 2
                                               : plotTop + length;
        if (!fitted.text().isEmpty())
            Prn.WriteLine(across, begin, fitted.text());
    }

    void writeTexts(const QString &heading)
    {
        // The storage and the chemistry share the line at 194 from opposite ends. At 65 each they
        // can't meet on a length of 207.
        constexpr double whole = 207, part = 65, between = 110;
        const QString &storageTime = common(Settings::StorageTime),
                      &storageTemperature = common(Settings::StorageTemperature),
                      &environment = common(Settings::EnvironmentalTest);
        printing::TMWPrintObject &Prn = m_sheet.Prn;
        Prn.SetFontInfo({"Arial", 14, printing::fsBold});
        writeAlong(24, "Cell/BP Name:  " + common(Settings::PartNumber) + "  " + common(Settings::LotNumber),
                   Middle, whole);
        // Holds for all the texts that follow; writeAlong measures with the printer's present
        // font, so it has to be set first.
        Prn.SetFontInfo({"Arial", 12});
        writeAlong(31, heading, Middle, between);
        // Written if either of the two is filled in.
        if (!storageTime.isEmpty() || !storageTemperature.isEmpty())
            writeAlong(194, storageTime + " storage at " + storageTemperature, Begin, part);
        if (!environment.isEmpty())
            writeAlong(200, "Environment: " + environment, Begin, whole);
        writeAlong(194, "Chemistry: " + common(Settings::Chemistry), End, part);
    }

    void draw(const Graph &graph)
    {
        m_sheet.beginGraphPage();
        writeTexts(graph.heading);
        const ReportGraph frame(m_sheet.Prn,
                                {.plot = {40, 31, 140, 207},
                                 .isTurned = true,
                                 .titleSize = 14,
                                 .labelSize = 14,
                                 .legendSize = 12,
                                 .hasBoldTitles = true,
                                 .belowForTitle = 14,
                                 .leftForTitle = 22},
                                graph.x, {graph.y});
        frame.drawFrame();
        // Drawn before the curves, so that these lie on top.
        for (double level : graph.levels)
            frame.drawLevel(level, {});
        frame.drawCurves(graph.curves);
        // With a sixteenth curve the legend is left out altogether rather than cut short.
        constexpr size_t mostInLegend = 15;
        if (graph.hasLegend && graph.curves.size() <= mostInLegend)
            frame.drawLegend(graph.curves, ReportGraph::TopRight);
    }

    const GroupReport &m_report;
    const GroupSettings &m_settings;
    const ScaleTable &m_scaling;
    GroupSheet &m_sheet;
};

} // namespace

void drawGroupGraphs(const GroupReport &report, GroupSheet &sheet)
{
    Graphs(report, sheet).drawAll();
}

} // namespace datamgmt
