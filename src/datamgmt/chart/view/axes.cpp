/*
 * Makes the chart's axes and keeps their titles, look and limits in step with the settings and the
 * curves. Limits and labels depend on each other: the room for the plot sets the number of labels,
 * that number sets the step, and the step rounds the limits, so this is worked out anew around the
 * making of ticks. While the user has zoomed, the limits are left alone. m_applied remembers the
 * settings last applied, to tell whether a change of them must end the zoom.
 */
#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/axis.h"
#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {
namespace {

// Covers just what affects the limits. Fonts, titles and grid are left out, so changing them keeps
// a zoom.
bool wantSameRange(const TAxisSettings &one, const TAxisSettings &other)
{
    return one.Data == other.Data && one.Min == other.Min && one.Max == other.Max
           && one.MinAuto == other.MinAuto && one.MaxAuto == other.MaxAuto && one.LogAxis == other.LogAxis;
}

} // namespace

void ChartView::makeAxes()
{
    m_canvas->plotLayout()->clear();
    auto *area = new PlotArea(m_canvas);
    m_canvas->plotLayout()->addElement(0, 0, area);
    // The order is that of the axis numbers used as indexes throughout: the four value axes, then
    // XAxis.
    m_axes = {new Axis(area, QCPAxis::atLeft), new Axis(area, QCPAxis::atRight),
              new Axis(area, QCPAxis::atLeft), new Axis(area, QCPAxis::atRight),
              new Axis(area, QCPAxis::atBottom)};
    for (Axis *axis : m_axes) {
        area->addAxis(axis->axisType(), axis);
        // QCustomPlot puts half bars on the ends of a second axis on the same side, so this has to
        // follow addAxis.
        axis->setLowerEnding(QCPLineEnding::esNone);
        axis->setUpperEnding(QCPLineEnding::esNone);
    }
    // The margins aren't known yet, so the first round counts on the whole viewport.
    area->beforeTicks = [this] { fitLabelsTo(m_canvas->viewport().size()); };
    // How much room the plot has is known once the labels are.
    area->afterTicks = [this, area] {
        layOut();
        fitLabelsTo(m_canvas->viewport().marginsRemoved(area->margins()).size());
        // The new number of labels may change their texts and widths, so the ticks and the layout
        // are made once more.
        area->makeTicks();
        layOut();
    };
}

// Gives each label 80 pixels across or 50 upwards, within 2 to 10 labels: a plot 640 pixels wide
// gets 8, one of 100 gets 2. fitAxes comes after, as it rounds to steps that depend on this
// number.
void ChartView::fitLabelsTo(QSize plot)
{
    constexpr int perLabelX = 80, perLabelY = 50, fewest = 2, most = 10;
    for (Axis *axis : m_axes)
        axis->setTickCount(std::clamp(
            axis == m_axes[XAxis] ? plot.width() / perLabelX : plot.height() / perLabelY, fewest, most));
    fitAxes();
}

// The user's caption replaces only the name of the quantity; the suffix follows either.
QString ChartView::titleOf(int axis) const
{
    const QString &own = m_content.settings.axis(axis).AltCaption;
    return (own.isEmpty() ? m_kind.quantityTitle(m_content, axis) : own)
           + m_kind.titleSuffix(m_content.settings, axis);
}

void ChartView::ApplySettingsToChart()
{
    const TChartSettings &settings = m_content.settings;
    for (int number = 0; number < int(m_axes.size()); ++number) {
        m_axes[number]->setLabel(titleOf(number));
        applySettingsTo(number);
        // A zoom into another quantity would show nothing.
        if (!wantSameRange(std::exchange(m_applied[number], settings.axis(number)), settings.axis(number)))
            m_isZoomed = false;
    }
}

void ChartView::applySettingsTo(int axis)
{
    const TChartSettings &settings = m_content.settings;
    // Where X counts things, a step below 1 would label places between them.
    const double leastStep = axis == XAxis && m_kind.countsOnX(settings) ? 1 : 0;
    m_axes[axis]->apply(settings.axis(axis), settings.AxisFont, leastStep);
}

// The left axis stays even without curves, so that the plot has a value axis.
void ChartView::UpdateAxesInUse()
{
    for (int number = 0; number < YAxisCount; ++number)
        m_axes[number]->setVisible(number == LeftAxis || !m_axes[number]->plottables().isEmpty());
}

// Collects the extent of the curves for each axis: X takes all items, a value axis only its own.
// The positive values are collected apart, because a logarithmic axis can show no others. Without
// items both extents stay empty, and Axis::fit chooses the range.
void ChartView::fitAxes()
{
    if (m_isZoomed)
        return;
    for (int number = 0; number < int(m_axes.size()); ++number) {
        Axis &axis = *m_axes[number];
        std::optional<QCPRange> all, positive;
        const auto add = [](std::optional<QCPRange> &extent, const std::optional<QCPRange> &range) {
            if (range)
                extent = extent ? extent->expanded(*range) : *range;
        };
        for (const SeriesItem *item : m_items) {
            if (!item || (number != XAxis && item->valueAxis() != &axis))
                continue;
            add(all, number == XAxis ? item->points().extentOfX().range(false)
                                     : item->points().extentOfY().range(false));
            add(positive, number == XAxis ? item->points().extentOfX().range(true)
                                          : item->points().extentOfY().range(true));
        }
        axis.fit(all, positive);
    }
}

// Turns limits into fixed settings, as if the user had typed them.
void ChartView::fixLimits(int axis, ShownRange limits)
{
    TAxisSettings &settings = m_content.settings.axis(axis);
    settings.Min = limits.min;
    settings.Max = limits.max;
    settings.MinAuto = settings.MaxAuto = false;
    // Noted as applied already, or the next ApplySettingsToChart would take it for a change and
    // end the zoom.
    m_applied[axis] = settings;
    applySettingsTo(axis);
    // Needed while zoomed, when fitAxes doesn't set ranges.
    m_axes[axis]->setRange(limits.min, limits.max);
    redraw();
}

QSize ChartView::plotSize() const
{
    return m_canvas->axisRect()->size();
}

ShownRanges ChartView::shownRanges() const
{
    const auto rangeOf = [](const QCPAxis *axis) {
        return ShownRange{axis->range().lower, axis->range().upper};
    };
    ShownRanges shown{.X = rangeOf(m_axes[XAxis]), .Y = {}, .isZoomed = m_isZoomed};
    for (int number = 0; number < YAxisCount; ++number)
        shown.Y[number] = rangeOf(m_axes[number]);
    return shown;
}

} // namespace datamgmt
