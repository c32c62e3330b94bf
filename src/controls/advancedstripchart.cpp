/*
 * Wraps a chart widget as a form control whose curves are addressed by small handles. A handle
 * minus one indexes m_curves, which holds the chart's own number for the curve, or nothing while
 * the slot is free. AddCurve() fills a slot, the data methods look the curve up through it, and
 * RemoveCurve() empties it so that the handle can be given out again.
 */
#include "controls/advancedstripchart.h"

#include "widgets/fields/controls.h"
#include "widgets/views/chart.h"

namespace controls {
namespace {

// Axis codes go to the chart as plain numbers, so both enums must keep the same values.
static_assert(int(AdvancedStripChartX::BottomAxis) == widgets::Chart::Bottom
              && int(AdvancedStripChartX::LeftAxis) == widgets::Chart::Left
              && int(AdvancedStripChartX::RightAxis) == widgets::Chart::Right);

bool isHandle(int number)
{
    return number >= 1 && number <= AdvancedStripChartX::mostCurves;
}

} // namespace

AdvancedStripChartX::AdvancedStripChartX(const QString &name, QWidget *parent)
    : AdvancedStripChartX(name, new widgets::Chart("Chart"), parent)
{}

AdvancedStripChartX::AdvancedStripChartX(const QString &name, widgets::Chart *chart, QWidget *parent)
    : FormControl(name, "AdvancedStripChartX", chart, parent), Chart(chart)
{
    SetAxBorderStyle(afbSingle);
    Chart->putLegendBeside();
    Chart->setAxisTitle(LeftAxis, "Left axis");
    Chart->setAxisTitle(RightAxis, "Right axis");
}

int AdvancedStripChartX::AddCurve(short Axis, int Color, const QString &Legend, int MaxDataPt)
{
    // Any axis code but RightAxis, BottomAxis included, puts the curve on the left axis.
    const auto slot = std::find(m_curves.begin(), m_curves.end(), std::nullopt);
    if (slot == m_curves.end())
        return 0;
    *slot = Chart->addCurve({.legend = Legend,
                             .color = widgets::storedColor(Color),
                             .axis = Axis == RightAxis ? RightAxis : LeftAxis,
                             .inArrivalOrder = true,
                             .mostPoints = MaxDataPt});
    // Slot 0 becomes handle 1, which leaves 0 free to mean that no curve was added.
    return int(slot - m_curves.begin()) + 1;
}

void AdvancedStripChartX::SetAxis(int Axis, bool MinAuto, bool MaxAuto, double Min, double Max,
                                  const QString &Title)
{
    if (Axis < BottomAxis || Axis > RightAxis)
        return;
    Chart->setAxisTitle(Axis, Title);
    // An automatic end is passed as nullopt and its number is ignored: MinAuto with a Max of 50
    // gives (nullopt, 50).
    Chart->setAxisRange(Axis, MinAuto ? std::nullopt : std::optional(Min),
                        MaxAuto ? std::nullopt : std::optional(Max));
}

bool AdvancedStripChartX::AddDataPoint(int Handle, double X, double Y)
{
    // Must come before the lookup, which would otherwise index outside the array.
    if (!isHandle(Handle))
        return true;
    if (!m_curves[Handle - 1])
        return refuse(QString("The chart has no curve %1.").arg(Handle)).has_value();
    if (!std::isfinite(X) || !std::isfinite(Y))
        return refuse("A point of the chart must be two numbers.").has_value();
    Chart->append(*m_curves[Handle - 1], QPointF(X, Y));
    return true;
}

void AdvancedStripChartX::RemoveCurve(int Handle)
{
    // The slot is emptied as its number is taken out, so a second removal does nothing.
    if (isHandle(Handle) && m_curves[Handle - 1])
        Chart->removeCurve(*std::exchange(m_curves[Handle - 1], std::nullopt));
}

void AdvancedStripChartX::RemoveAllCurves()
{
    for (int handle = 1; handle <= mostCurves; ++handle)
        RemoveCurve(handle);
}

void AdvancedStripChartX::ClearAllCurves()
{
    // Only the points go; the curves and their handles stay valid.
    for (const std::optional<int> &curve : m_curves) {
        if (curve)
            Chart->clear(*curve);
    }
}

QList<QPointF> AdvancedStripChartX::points(int Handle) const
{
    QList<QPointF> result;
    if (const std::optional<int> curve = isHandle(Handle) ? m_curves[Handle - 1] : std::nullopt) {
        for (qsizetype i = 0; i < Chart->pointCount(*curve); ++i)
            result << Chart->point(*curve, i);
    }
    return result;
}

} // namespace controls
