#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/axis.h"
#include "datamgmt/chart/view/headings.h"
#include "datamgmt/chart/view/legend.h"

namespace datamgmt {
namespace {

constexpr int gap = 4;

// Between an edge of the chart and the plot.
struct Side {
    double room = 0;
    double offset = 0; // from the plot to the additional axis on this side
};

int innerRoom(Axis &axis)
{
    return axis.visible() ? axis.room() : gap;
}

// `margin` lies outside the labels of the side's own axis, `legend` at the edge of the chart. The user may
// put the additional axis into the plot (then `offset` is negative), but not on the labels.
Side layOutSide(Axis &own, Axis &additional, double margin, double offset, double legend, bool isCustom)
{
    const double inner = innerRoom(own);
    Side side{.room = std::max(margin, legend) + inner, .offset = offset};
    if (additional.visible() && (!isCustom || offset > 0)) {
        side.offset = std::max(offset, inner + gap);
        side.room = std::max(side.room, legend + side.offset + additional.room());
    }
    return side;
}

void leaveRoomForPlot(double &first, double &second, int size)
{
    constexpr int smallestPlot = 50;
    const double most = std::max(size - smallestPlot, 0);
    if (first + second > most) {
        const double factor = most / (first + second);
        first *= factor;
        second *= factor;
    }
}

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
    m_axes = {new Axis(area, QCPAxis::atLeft), new Axis(area, QCPAxis::atRight),
              new Axis(area, QCPAxis::atLeft), new Axis(area, QCPAxis::atRight),
              new Axis(area, QCPAxis::atBottom)};
    for (Axis *axis : m_axes) {
        area->addAxis(axis->axisType(), axis);
        axis->setLowerEnding(QCPLineEnding::esNone);
        axis->setUpperEnding(QCPLineEnding::esNone);
    }
    area->beforeTicks = [this] {
        constexpr int perLabelX = 100, perLabelY = 60, fewest = 2, most = 10;
        const QSize size = m_canvas->viewport().size();
        for (Axis *axis : m_axes)
            axis->setTickCount(std::clamp(
                axis == m_axes[XAxis] ? size.width() / perLabelX : size.height() / perLabelY, fewest, most));
        fitAxes();
    };
    area->afterTicks = [this] { layOut(); };
}

QString ChartView::titleOf(int axis) const
{
    const QString &own = m_content.settings.axis(axis).AltCaption;
    return (own.isEmpty() ? m_kind.quantityTitle(m_content.settings, axis) : own)
           + m_kind.titleSuffix(m_content.settings, axis);
}

void ChartView::ApplySettingsToChart()
{
    const TChartSettings &settings = m_content.settings;
    for (int number = 0; number < int(m_axes.size()); ++number) {
        m_axes[number]->setLabel(titleOf(number));
        m_axes[number]->apply(settings.axis(number), settings.AxisFont);
        // A zoom into another quantity would show nothing.
        if (!wantSameRange(std::exchange(m_applied[number], settings.axis(number)), settings.axis(number)))
            m_isZoomed = false;
    }
}

void ChartView::UpdateAxesInUse()
{
    for (int number = 0; number < YAxisCount; ++number)
        m_axes[number]->setVisible(number == LeftAxis || !m_axes[number]->plottables().isEmpty());
}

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
            add(all, number == XAxis ? item->extentOfX(false) : item->extentOfY(false));
            add(positive, number == XAxis ? item->extentOfX(true) : item->extentOfY(true));
        }
        axis.fit(all, positive);
    }
}

void ChartView::layOut()
{
    constexpr double smallMargin = 4; // per cent
    TChartSettings &settings = m_content.settings;
    const QSize size = m_canvas->viewport().size();
    const Headings headings(nullptr, settings);
    const int head = gap + headings.titleHeight(), foot = gap + headings.footHeight();

    const bool isBeside = settings.LegendAlign != 1 && settings.LegendAlign != 3;
    const QSize legend = m_legend->layOut(
        settings, {isBeside ? size.width() / 2 : size.width() - 2 * gap, size.height() - head - foot});
    const auto legendAt = [&](quint8 side, int extent) {
        const quint8 align = settings.LegendAlign > 3 ? 0 : settings.LegendAlign;
        return settings.LegendUseCusPos || legend.isEmpty() || align != side ? 0 : extent + 2 * gap;
    };
    const int legendRight = legendAt(0, legend.width()), legendBottom = legendAt(1, legend.height()),
              legendLeft = legendAt(2, legend.width()), legendTop = legendAt(3, legend.height());

    const bool isCustom = settings.AxisUseCusPos;
    if (!isCustom) {
        const bool hasAddLeft = m_axes[AddLeftAxis]->visible(), hasAddRight = m_axes[AddRightAxis]->visible();
        settings.LeftAxisCusPos = settings.Y[LeftAxis].AxisPos + (hasAddLeft ? 6 : 0);
        settings.RightAxisCusPos = (hasAddRight ? 26 : 20) - settings.Y[RightAxis].AxisPos;
        settings.BottomAxisCusPos = settings.LegendUseCusPos ? 20 - settings.X.AxisPos : int(smallMargin);
        settings.AddLeftAxisCusPos = settings.Y[AddLeftAxis].AxisPos - 20;
        settings.AddRightAxisCusPos = -settings.Y[AddRightAxis].AxisPos;
    }
    const double width = size.width() / 100.0, height = size.height() / 100.0;
    const auto offsetOf = [](double place, double plot) {
        return std::clamp(-place, -100.0, 100.0) * plot / 100;
    };
    const auto layOutSides = [&](double plot) {
        return std::pair(layOutSide(*m_axes[LeftAxis], *m_axes[AddLeftAxis], settings.LeftAxisCusPos * width,
                                    offsetOf(settings.AddLeftAxisCusPos, plot), legendLeft, isCustom),
                         layOutSide(*m_axes[RightAxis], *m_axes[AddRightAxis],
                                    settings.RightAxisCusPos * width,
                                    offsetOf(settings.AddRightAxisCusPos, plot), legendRight, isCustom));
    };
    // The offsets are parts of the plot's width, which depends on them.
    auto [left, right] = layOutSides(size.width() * 0.7);
    std::tie(left, right) = layOutSides(size.width() - left.room - right.room);
    double top = smallMargin * height + head + legendTop;
    double bottom = settings.BottomAxisCusPos * height + m_axes[XAxis]->room() + foot + legendBottom;
    leaveRoomForPlot(left.room, right.room, size.width());
    leaveRoomForPlot(top, bottom, size.height());
    m_canvas->axisRect()->setMargins(QMarginsF(left.room, top, right.room, bottom).toMargins());
    m_axes[AddLeftAxis]->setOffset(int(left.offset));
    m_axes[AddRightAxis]->setOffset(int(right.offset));

    QPoint place(settings.LegendCusLeftPos, settings.LegendCusTopPos);
    if (!settings.LegendUseCusPos) {
        place = {(size.width() - legend.width()) / 2, size.height() * settings.LegendPos / 100};
        if (legendBottom > 0)
            place.setY(size.height() - foot - legend.height());
        else if (legendTop > 0)
            place.setY(head);
        else
            place.setX(legendLeft > 0 ? gap : size.width() - legend.width() - gap);
    }
    // Always within reach of the mouse.
    place.setX(std::clamp(place.x(), 0, std::max(size.width() - legend.width(), 0)));
    place.setY(std::clamp(place.y(), 0, std::max(size.height() - legend.height(), 0)));
    m_legend->moveTo(place);

    // The places from which a drag starts, and which stay when the user switches to his own.
    if (!settings.LegendUseCusPos && !legend.isEmpty()) {
        settings.LegendCusLeftPos = place.x();
        settings.LegendCusTopPos = place.y();
    }
    if (!isCustom) {
        settings.LeftAxisCusPos = int(std::lround(placeOf(LeftAxis)));
        settings.RightAxisCusPos = int(std::lround(placeOf(RightAxis)));
        settings.AddLeftAxisCusPos = placeOf(AddLeftAxis);
        settings.AddRightAxisCusPos = placeOf(AddRightAxis);
    }
}

double ChartView::placeOf(int axis) const
{
    const QMargins margins = m_canvas->axisRect()->margins();
    const double width = m_canvas->viewport().width(),
                 plot = std::max(width - margins.left() - margins.right(), 1.0);
    switch (axis) {
    case LeftAxis:
        return (margins.left() - innerRoom(*m_axes[axis])) / width * 100;
    case RightAxis:
        return (margins.right() - innerRoom(*m_axes[axis])) / width * 100;
    case AddLeftAxis:
    case AddRightAxis:
        return -m_axes[axis]->offset() / plot * 100;
    default:
        return m_content.settings.BottomAxisCusPos;
    }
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
