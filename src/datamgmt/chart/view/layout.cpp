/*
 * Divides the canvas among headings, legend, axis labels and plot. layOut first takes off the
 * headings and the legend, then works out the room on each side, shrinks it if the plot would get
 * too small, and sets margins and offsets. The settings are both input and output: unless the user
 * has chosen places of his own, standard ones are written there first and the resulting ones
 * afterwards.
 */
#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/axis.h"
#include "datamgmt/chart/view/headings.h"
#include "datamgmt/chart/view/legend.h"

namespace datamgmt {
namespace {

constexpr int gap = 4;
constexpr int smallMargin = 4; // per cent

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
    // Margin and legend share their room: a margin of 40, a legend of 108 and labels of 50 make
    // 158, not 198.
    const double inner = innerRoom(own);
    Side side{.room = std::max(margin, legend) + inner, .offset = offset};
    // An additional axis that the user put into the plot needs no room outside. Otherwise it
    // clears the labels: an offset of 20 becomes 54 beside labels of 50, and with 45 for its own
    // labels the room grows to 108 + 54 + 45 = 207.
    if (additional.visible() && (!isCustom || offset > 0)) {
        side.offset = std::max(offset, inner + gap);
        side.room = std::max(side.room, legend + side.offset + additional.room());
    }
    return side;
}

// Both sides shrink by the same factor: 300 and 200 in a size of 400 may take 350, so they become
// 210 and 140. The sum is above zero wherever it divides.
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

} // namespace

void ChartView::layOut()
{
    TChartSettings &settings = m_content.settings;
    const QRect chart = m_canvas->viewport();
    const QMargins headings(gap, gap + m_headings->titleHeight(), gap, gap + m_headings->footHeight());
    const QMargins legend = m_legend->layOut(settings, chart.marginsRemoved(headings));

    const bool isCustom = settings.AxisUseCusPos;
    if (!isCustom)
        takeStandardPlaces();
    const auto layOutSides = [&](double plot) {
        // A place counts into the plot and an offset away from it, hence the sign: -25 per cent of
        // a plot of 600 is an offset of 150.
        const auto side = [&](int own, int additional, int margin, double place, int legendRoom) {
            return layOutSide(*m_axes[own], *m_axes[additional], margin / 100.0 * chart.width(),
                              std::clamp(-place, -100.0, 100.0) / 100 * plot, legendRoom, isCustom);
        };
        return std::pair(
            side(LeftAxis, AddLeftAxis, settings.LeftAxisCusPos, settings.AddLeftAxisCusPos, legend.left()),
            side(RightAxis, AddRightAxis, settings.RightAxisCusPos, settings.AddRightAxisCusPos,
                 legend.right()));
    };
    // The additional axes stand at parts of the plot's width, which depends on them.
    auto [left, right] = layOutSides(chart.width());
    // The first pass took the whole chart for the plot; the second uses what that pass left, such
    // as 600 of 800 with 100 on each side.
    std::tie(left, right) = layOutSides(chart.width() - left.room - right.room);
    const double height = chart.height() / 100.0;
    double top = smallMargin * height + headings.top() + legend.top();
    double bottom =
        settings.BottomAxisCusPos * height + m_axes[XAxis]->room() + headings.bottom() + legend.bottom();
    leaveRoomForPlot(left.room, right.room, chart.width());
    leaveRoomForPlot(top, bottom, chart.height());
    m_canvas->axisRect()->setMargins(QMarginsF(left.room, top, right.room, bottom).toMargins());
    m_axes[AddLeftAxis]->setOffset(int(left.offset));
    m_axes[AddRightAxis]->setOffset(int(right.offset));

    // There they stay when the user switches to places of his own.
    if (!isCustom) {
        // placeOf reads the margins and offsets, so they must have been set above.
        settings.LeftAxisCusPos = int(std::lround(placeOf(LeftAxis)));
        settings.RightAxisCusPos = int(std::lround(placeOf(RightAxis)));
        settings.AddLeftAxisCusPos = placeOf(AddLeftAxis);
        settings.AddRightAxisCusPos = placeOf(AddRightAxis);
    }
}

// The right axis counts its AxisPos from the other end: 15 gives 20 - 15, and 6 more if the
// additional axis is visible, so 11 per cent.
void ChartView::takeStandardPlaces()
{
    constexpr int farthest = 20, forAnotherAxis = 6;
    TChartSettings &settings = m_content.settings;
    const auto more = [&](int axis) { return m_axes[axis]->visible() ? forAnotherAxis : 0; };
    settings.LeftAxisCusPos = settings.Y[LeftAxis].AxisPos + more(AddLeftAxis);
    settings.RightAxisCusPos = farthest - settings.Y[RightAxis].AxisPos + more(AddRightAxis);
    settings.BottomAxisCusPos = settings.LegendUseCusPos ? farthest - settings.X.AxisPos : smallMargin;
    settings.AddLeftAxisCusPos = settings.Y[AddLeftAxis].AxisPos - farthest;
    settings.AddRightAxisCusPos = -settings.Y[AddRightAxis].AxisPos;
}

// The way back from pixels to per cent: in a chart of 800, a left margin of 130 with labels of 50
// is a place of 10. The bottom isn't measured but read from the settings.
double ChartView::placeOf(int axis) const
{
    const QMargins margins = m_canvas->axisRect()->margins();
    const double chart = m_canvas->viewport().width(),
                 plot = std::max(chart - margins.left() - margins.right(), 1.0);
    switch (axis) {
    case LeftAxis:
        return (margins.left() - innerRoom(*m_axes[axis])) / chart * 100;
    case RightAxis:
        return (margins.right() - innerRoom(*m_axes[axis])) / chart * 100;
    case AddLeftAxis:
    case AddRightAxis:
        return -m_axes[axis]->offset() / plot * 100;
    default:
        return m_content.settings.BottomAxisCusPos;
    }
}

} // namespace datamgmt
