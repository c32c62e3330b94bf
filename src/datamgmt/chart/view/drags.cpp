/*
 * Turns the movement of a held button into zooms, scrolls, moved axes, a moved legend, and placed
 * lines and annotations. What is to be placed waits in m_line or m_annotation until dropLine or
 * dropAnnotation moves it into the content. drag settles what the grip does and passes each
 * movement on; drag, dragAxis and dropLine need m_grip to be set. Pixels become values through the
 * axes as they stand at that moment, so the conversion has to precede any change of range.
 */
#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/axis.h"
#include "datamgmt/chart/view/overlay.h"
#include "datamgmt/chart/view/placeditems.h"

#include <QApplication>

namespace datamgmt {

// Only one thing waits at a time: placing an annotation cancels a waiting line, and the other way
// round.
void ChartView::place(TAnnotation annotation, std::optional<size_t> index)
{
    m_line.reset();
    m_annotation = {std::move(annotation), index};
}

void ChartView::place(TLine line)
{
    m_annotation.reset();
    m_line = line;
}

void ChartView::drag(QPointF position)
{
    Grip &grip = *m_grip;
    const QPointF distance = position - grip.from;
    // A click turns into a zoom or scroll once the pointer has gone far enough from a start in the
    // plot. The kind then stays, even if the pointer comes back, since only Click is tested.
    if (grip.kind == Grip::Click && isInPlot(grip.from)
        && distance.manhattanLength() >= QApplication::startDragDistance())
        grip.kind = grip.button == Qt::LeftButton    ? Grip::Zoom
                    : grip.button == Qt::RightButton ? Grip::Scroll
                                                     : Grip::Nothing;
    switch (grip.kind) {
    case Grip::Zoom:
        // Normalized, so that the user may drag in any direction, and cut off at the edges of the
        // plot.
        m_overlay->zoomed = QRectF(grip.from, position).normalized() & QRectF(m_canvas->axisRect()->rect());
        m_overlay->redraw();
        break;
    case Grip::Scroll:
        // Each scroll shifts the ranges, so only the step since the last position counts. The
        // legend and the axes are instead moved by the whole distance from their first place, so
        // rounding doesn't add up.
        scroll(grip.last, position);
        break;
    case Grip::Line:
        m_overlay->line = QLineF(grip.anchor, position);
        m_overlay->redraw();
        break;
    case Grip::Legend: {
        const QPoint place = grip.legend + distance.toPoint();
        m_content.settings.LegendCusLeftPos = place.x();
        m_content.settings.LegendCusTopPos = place.y();
        redraw();
        break;
    }
    case Grip::Axis:
        dragAxis(distance);
        break;
    default:
        break;
    }
    grip.last = position;
}

// The axis stays under the pointer.
void ChartView::dragAxis(QPointF distance)
{
    constexpr int widest = 80;
    TChartSettings &settings = m_content.settings;
    // In per cent of the chart: a start of 10 and a way of 40 pixels in a width of 800 give 15.
    // The right and bottom margins grow against the coordinates, hence their negated distance.
    const auto margin = [&](double way, int size) {
        return std::clamp(int(std::lround(m_grip->start + way / size * 100)), 0, widest);
    };
    const int plotWidth = std::max(m_canvas->axisRect()->width(), 1);
    switch (m_grip->axis) {
    case LeftAxis:
        settings.LeftAxisCusPos = margin(distance.x(), m_canvas->width());
        break;
    case RightAxis:
        settings.RightAxisCusPos = margin(-distance.x(), m_canvas->width());
        break;
    case AddLeftAxis:
        // The additional axes are measured in the plot's width and may go negative, which is
        // outside the plot. layOut limits them to 100 either way.
        settings.AddLeftAxisCusPos = m_grip->start + distance.x() / plotWidth * 100;
        break;
    case AddRightAxis:
        settings.AddRightAxisCusPos = m_grip->start - distance.x() / plotWidth * 100;
        break;
    default:
        settings.BottomAxisCusPos = margin(-distance.y(), m_canvas->height());
    }
    redraw();
}

// Without a `line` in the grip, m_line must hold the waiting one, and the anchor becomes its
// start. Otherwise just the end that was gripped moves.
void ChartView::dropLine(QPointF position)
{
    const bool isNew = !m_grip->line;
    if (isNew) {
        m_content.lines.push_back(*std::exchange(m_line, std::nullopt));
        TLine &line = m_content.lines.back();
        const QPointF start = m_placed->valueAt(m_grip->anchor, line.Axis);
        line.XPosStart = start.x();
        line.YPosStart = start.y();
    }
    TLine &line = isNew ? m_content.lines.back() : m_content.lines.at(*m_grip->line);
    const QPointF end = m_placed->valueAt(position, line.Axis);
    (m_grip->isLineStart ? line.XPosStart : line.XPosEnd) = end.x();
    (m_grip->isLineStart ? line.YPosStart : line.YPosEnd) = end.y();
    redraw();
    Q_EMIT edited();
}

void ChartView::dropAnnotation(QPointF position)
{
    // A click outside the plot changes nothing, and the annotation goes on waiting.
    if (!isInPlot(position))
        return;
    auto [annotation, index] = *std::exchange(m_annotation, std::nullopt);
    const QPointF place = m_placed->valueAt(position, annotation.Axis);
    annotation.XPos = place.x();
    annotation.YPos = place.y();
    // If `index` no longer exists, the annotation is added as a new one.
    if (index && *index < m_content.annotations.size())
        m_content.annotations[*index] = annotation;
    else
        m_content.annotations.push_back(annotation);
    redraw();
    Q_EMIT edited();
}

void ChartView::zoomTo(const QRectF &ground)
{
    constexpr double finest = 1e-11; // of the values; beyond that they all look alike
    constexpr int smallest = 3;      // pixels
    if (ground.width() < smallest || ground.height() < smallest)
        return;
    std::array<QCPRange, YAxisCount + 1> ranges;
    bool isPossible = true;
    // All ranges are checked before one is set, so a refused zoom leaves every axis as it was.
    // Pixels grow downwards, so the bottom gives a Y axis its lower limit.
    for (size_t number = 0; number < ranges.size(); ++number) {
        const Axis &axis = *m_axes[number];
        ranges[number] = number == XAxis
                             ? QCPRange(axis.pixelToCoord(ground.left()), axis.pixelToCoord(ground.right()))
                             : QCPRange(axis.pixelToCoord(ground.bottom()), axis.pixelToCoord(ground.top()));
        const QCPRange &range = ranges[number];
        // Around a value of 1000 the range must be wider than 1e-8.
        isPossible = isPossible && QCPRange::validRange(range)
                     && range.size() > finest * std::max(std::abs(range.lower), std::abs(range.upper));
    }
    // Asked with the ranges before this zoom. Each zoom from there uses up one of mostNearZooms,
    // and at zero the next is refused; undoZoom gives them back.
    const bool isNearest = m_kind.isNearest(m_content.settings, shownRanges(), *m_plot);
    if (!isPossible || (isNearest && m_nearZoomsLeft == 0))
        return Q_EMIT zoomRefused();
    m_nearZoomsLeft -= isNearest;
    for (size_t number = 0; number < ranges.size(); ++number)
        m_axes[number]->setRange(ranges[number]);
    m_isZoomed = true;
    redraw();
    Q_EMIT zoomed();
}

void ChartView::undoZoom()
{
    m_isZoomed = false;
    m_nearZoomsLeft = mostNearZooms;
    fitAxes();
    redraw();
    Q_EMIT zoomed();
}

void ChartView::scroll(QPointF from, QPointF to)
{
    for (Axis *axis : m_axes) {
        const bool isX = axis == m_axes[XAxis];
        const double before = axis->pixelToCoord(isX ? from.x() : from.y()),
                     after = axis->pixelToCoord(isX ? to.x() : to.y());
        // moveRange multiplies on a logarithmic axis and adds on a linear one. Dragging from value
        // 10 to 100 turns 1..1000 into 0.1..100; dragging from 20 to 50 turns 0..100 into -30..70.
        // Either way the value stays under the pointer.
        axis->moveRange(axis->scaleType() == QCPAxis::stLogarithmic ? before / after : before - after);
    }
    m_isZoomed = true;
    redraw();
}

} // namespace datamgmt
