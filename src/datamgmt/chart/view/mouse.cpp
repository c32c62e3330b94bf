/*
 * Turns what the mouse does on the canvas into drags, highlights and signals. A press stores a
 * grip that says what is held, moves hand their position to drag(), and the release of the same
 * button takes the grip back and acts on its kind: a line or annotation is dropped, a zoom
 * applied, a click passed to clicked(). Without a grip, a move highlights the curve whose legend
 * entry lies under the pointer. Between the events the state is in m_grip, beside m_line and
 * m_annotation for items that wait to be placed.
 */
#include "datamgmt/chart/view/chartview.h"

#include "datamgmt/chart/view/axis.h"
#include "datamgmt/chart/view/legend.h"
#include "datamgmt/chart/view/overlay.h"
#include "datamgmt/chart/view/placeditems.h"
#include "platform/texts/numbers.h"

namespace datamgmt {

void ChartView::followMouse()
{
    m_canvas->installEventFilter(this);
    connect(m_canvas, &QCustomPlot::mousePress, this, [this](const QMouseEvent *event) { press(*event); });
    connect(m_canvas, &QCustomPlot::mouseMove, this, [this](const QMouseEvent *event) { move(*event); });
    connect(m_canvas, &QCustomPlot::mouseRelease, this,
            [this](const QMouseEvent *event) { release(*event); });
    // The second press of a double click comes as this signal and not as mousePress, so it makes
    // no grip and release() ignores the release that follows.
    connect(m_canvas, &QCustomPlot::mouseDoubleClick, this, [this](const QMouseEvent *event) {
        if (!isBusy() && isInPlot(event->position()))
            undoZoom();
    });
}

bool ChartView::eventFilter(QObject *canvas, QEvent *event)
{
    // Nothing is cleared during a drag, which goes on outside the canvas. The null position isn't
    // inside the plot, so the read-out falls back to zeros.
    if (event->type() == QEvent::Leave && !m_grip) {
        highlight(nullptr);
        showReadOut({});
    }
    return QWidget::eventFilter(canvas, event);
}

bool ChartView::isBusy() const
{
    return m_grip || m_annotation || m_line;
}

bool ChartView::isInPlot(QPointF position) const
{
    return m_canvas->axisRect()->rect().contains(position.toPoint(), true);
}

std::optional<int> ChartView::axisAt(QPointF position) const
{
    // Where the grounds of two axes overlap, the first in this order wins.
    for (const int number : {int(LeftAxis), int(AddLeftAxis), int(RightAxis), int(AddRightAxis), XAxis}) {
        if (m_axes[number]->visible() && m_axes[number]->ground().contains(position))
            return number;
    }
    return std::nullopt;
}

void ChartView::press(const QMouseEvent &event)
{
    // A second button pressed during a drag changes nothing; the first keeps its grip until it is
    // released.
    if (m_grip)
        return;
    highlight(nullptr);
    const QPointF position = event.position();
    m_grip = {.button = event.button(), .from = position, .last = position};
    if (event.button() != Qt::LeftButton)
        return;

    const TChartSettings &settings = m_content.settings;
    if (m_line || m_annotation) {
        // Outside the plot the kind is Nothing, on which release() takes no action, and the item
        // goes on waiting. A waiting line goes before a waiting annotation.
        const bool isPlaced = isInPlot(position);
        m_grip->kind = !isPlaced ? Grip::Nothing : m_line ? Grip::Line : Grip::Annotation;
        m_grip->anchor = position;
    } else if (const auto end = m_placed->lineEndAt(position); end && isInPlot(position)) {
        const TLine &line = m_content.lines[end->line];
        m_grip->kind = Grip::Line;
        m_grip->line = end->line;
        m_grip->isLineStart = end->isStart;
        // The anchor is the end that stays: when the start is dragged, the stored end.
        m_grip->anchor = end->isStart ? m_placed->pixelOf(line.XPosEnd, line.YPosEnd, line.Axis)
                                      : m_placed->pixelOf(line.XPosStart, line.YPosStart, line.Axis);
    } else if (m_legend->rect().contains(position.toPoint())) {
        // A legend without a custom position still takes the press, so an axis beneath it isn't
        // dragged.
        if (settings.LegendUseCusPos)
            m_grip->kind = Grip::Legend;
        m_grip->legend = m_legend->rect().topLeft();
    } else if (const auto axis = axisAt(position);
               axis && settings.AxisUseCusPos && !(event.modifiers() & Qt::ControlModifier)) {
        m_grip->kind = Grip::Axis;
        m_grip->axis = *axis;
        m_grip->start = placeOf(*axis);
    }
}

void ChartView::move(const QMouseEvent &event)
{
    const QPointF position = event.position();
    if (m_grip)
        drag(position);
    else
        highlight(m_legend->entryAt(position));
    showReadOut(position);
}

void ChartView::release(const QMouseEvent &event)
{
    if (!m_grip || event.button() != m_grip->button)
        return;
    const QPointF position = event.position();
    m_overlay->line.reset();
    m_overlay->zoomed.reset();
    m_overlay->redraw();
    if (m_grip->kind == Grip::Line)
        dropLine(position);
    // The grip is gone before signals go out, so a slot that opens a menu finds the view no longer
    // busy with it. A zoom from (300, 200) to (100, 50) is turned into x 100 to 300 and y 50 to
    // 200, then cut to the plot.
    const Grip grip = *std::exchange(m_grip, std::nullopt);
    if (grip.kind == Grip::Annotation)
        dropAnnotation(position);
    else if (grip.kind == Grip::Zoom)
        zoomTo(QRectF(grip.from, position).normalized() & QRectF(m_canvas->axisRect()->rect()));
    else if (grip.kind == Grip::Scroll)
        Q_EMIT zoomed();
    else if (grip.kind == Grip::Click)
        clicked(position, event.globalPosition().toPoint(), event.button());
}

// The first hit wins, in the order legend, annotation, line, series, axis. Annotations, lines and
// the menu answer to the right button alone, so a left click on a line can reach the curve
// beneath.
void ChartView::clicked(QPointF position, QPoint globalPos, Qt::MouseButton button)
{
    if (m_legend->rect().contains(position.toPoint()))
        return Q_EMIT legendClicked(globalPos, button);
    const bool isRight = button == Qt::RightButton;
    if (isInPlot(position)) {
        // One that waits to be placed again is known by its index, so none may go meanwhile.
        if (isRight && !m_annotation) {
            if (const std::optional<size_t> index = m_placed->annotationAt(position))
                return Q_EMIT annotationClicked(*index);
        }
        if (isRight && !m_line) {
            if (const std::vector<size_t> indexes = m_placed->linesAt(position); !indexes.empty())
                return Q_EMIT linesClicked(indexes);
        }
        // Counting down, the later series wins where curves cross.
        for (size_t i = m_items.size(); i-- > 0 && (!isRight || m_kind.rightClickColors);) {
            if (const auto point = m_items[i] ? m_items[i]->pointAt(position) : std::nullopt)
                return Q_EMIT seriesClicked(i, qsizetype(*point), button);
        }
    }
    if (const std::optional<int> axis = axisAt(position))
        return Q_EMIT axisClicked(*axis, globalPos, button);
    if (isRight)
        Q_EMIT menuAsked(globalPos);
}

void ChartView::highlight(const SeriesItem *item)
{
    // Moves within one legend entry end here and cost no repaint.
    if (std::exchange(m_overlay->highlighted, item) == item)
        return;
    m_overlay->highlightWidth = m_kind.highlightWidth;
    m_overlay->redraw();
}

void ChartView::showReadOut(QPointF position)
{
    const bool isInside = isInPlot(position);
    const auto valueAt = [&](int number) {
        constexpr int digits = 6;
        const double pixel = number == XAxis ? position.x() : position.y();
        return platform::localized(
            platform::formatGeneral(isInside ? m_axes[number]->pixelToCoord(pixel) : 0, digits));
    };
    Q_EMIT pointerMoved(QString("X: %1; Y left: %2; Y right: %3; Add Y left: %4; Add Y right: %5")
                            .arg(valueAt(XAxis), valueAt(LeftAxis), valueAt(RightAxis), valueAt(AddLeftAxis),
                                 valueAt(AddRightAxis)));
}

} // namespace datamgmt
