/*
 * Plots voltage and current against time as two curves with their own vertical axes. The axes
 * start at fixed ranges; AddToChart releases them, and ClearChart pins them at what is shown.
 */
#include "controls/detailstripchart.h"

#include "widgets/views/chart.h"

namespace controls {
namespace {

using widgets::Chart;

constexpr qsizetype mostSamples = 333;

struct AxisSetup {
    Chart::Axis axis;
    const char *title;
    double min, max;
};
constexpr AxisSetup axes[] = {{Chart::Bottom, "Time (sec)", 0, 25},
                              {Chart::Left, "Voltage (V)", 11, 398},
                              {Chart::Right, "Current (mA)", 3, 165}};

} // namespace

DetailStripChart::DetailStripChart(const QString &name, QWidget *parent)
    : DetailStripChart(name, new Chart("Chart1"), parent)
{}

// A second constructor, so that the chart exists before the base class and the members below take
// it.
DetailStripChart::DetailStripChart(const QString &name, Chart *chart, QWidget *parent)
    : FormControl(name, "DetailStripChart", chart, parent),
      Chart1(chart),
      Series1(chart->addCurve({.legend = "Voltage", .color = Qt::blue, .mostPoints = mostSamples})),
      Series2(chart->addCurve(
          {.legend = "Current", .color = Qt::red, .axis = Chart::Right, .mostPoints = mostSamples}))
{
    Chart1->setZoomable(false);
    Chart1->hideGrid();
    Chart1->putLegendBeside();
    for (const AxisSetup &setup : axes) {
        Chart1->setAxisTitle(setup.axis, setup.title);
        Chart1->setAxisRange(setup.axis, setup.min, setup.max);
    }
}

void DetailStripChart::AddToChart(double Time, float Voltage, float Current)
{
    // One value that is not finite drops the whole sample, so both curves hold the same times.
    if (!std::isfinite(Time) || !std::isfinite(Voltage) || !std::isfinite(Current))
        return;
    Chart1->append(Series1, QPointF(Time, Voltage));
    Chart1->append(Series2, QPointF(Time, Current));
    for (const AxisSetup &setup : axes)
        Chart1->setAxisRange(setup.axis, {}, {});
}

void DetailStripChart::ClearChart()
{
    // The ranges are pinned before the curves are emptied, while the samples still determine what
    // is shown.
    for (const AxisSetup &setup : axes) {
        const auto [min, max] = Chart1->shownRange(setup.axis);
        Chart1->setAxisRange(setup.axis, min, max);
    }
    Chart1->clear(Series1);
    Chart1->clear(Series2);
}

} // namespace controls
