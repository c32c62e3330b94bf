#include "widgets/views/chart.h"

#include <QApplication>
#include <QVBoxLayout>

// Its header is written with the keywords that we switch off.
#define signals Q_SIGNALS
#define foreach Q_FOREACH
#include <qcustomplot.h>
#undef signals
#undef foreach

namespace widgets {
namespace {

template<typename Container>
void keepNewest(Container &points, qsizetype most)
{
    if (most <= 0)
        points.clear();
    else if (points.size() > most)
        points.removeBefore(points.at(int(points.size() - most))->sortKey());
}

// The library's own ranges of bars are right only once the chart has been drawn.
QCPRange keysOf(const QCPAbstractPlottable &curve, bool &found)
{
    const auto *bars = qobject_cast<const QCPBars *>(&curve);
    if (!bars)
        return curve.getKeyRange(found);
    const QCPRange middles = bars->data()->keyRange(found);
    return {middles.lower - bars->width() / 2, middles.upper + bars->width() / 2};
}

std::optional<QCPRange> extentOn(const QCPAxis &axis)
{
    std::optional<QCPRange> extent;
    for (const QCPAbstractPlottable *curve : axis.plottables()) {
        bool found = false;
        const QCPRange range =
            curve->keyAxis() == &axis ? keysOf(*curve, found) : curve->getValueRange(found);
        if (found)
            extent = extent ? extent->expanded(range) : range;
    }
    return extent;
}

// Enough digits to tell the marks of an axis apart, also a year from its zero.
int labelDigits(const QCPRange &range)
{
    constexpr int usual = 6, exact = 15; // a double holds no more
    const double furthest = std::max(std::abs(range.lower), std::abs(range.upper));
    const double finest = range.size() / 100; // a tenth of the way between two marks, which may lie at 2.5
    if (!(furthest > 0 && finest > 0))
        return usual;
    return std::clamp(int(std::floor(std::log10(furthest)) - std::floor(std::log10(finest))) + 1, usual,
                      exact);
}

bool coverEachOther(const QCPAxis &axis)
{
    const QFontMetrics font(axis.tickLabelFont());
    const QVector<double> marks = axis.tickVector();
    const QVector<QString> labels = axis.tickVectorLabels();
    for (qsizetype i = 1; i < labels.size(); ++i) {
        const int needed = font.horizontalAdvance(labels[i - 1] + labels[i]) / 2 + font.averageCharWidth();
        if (axis.coordToPixel(marks[i]) - axis.coordToPixel(marks[i - 1]) < needed)
            return true;
    }
    return false;
}

// Fewer of them, where they are long.
void makeRoomForLabels(QCPAxis &axis)
{
    constexpr int usual = 5, fewest = 2;
    for (int marks = usual; marks >= fewest; --marks) {
        if (axis.ticker()->tickCount() != marks) {
            axis.ticker()->setTickCount(marks);
            axis.axisRect()->update(QCPLayoutElement::upPreparation);
        }
        if (!coverEachOther(axis))
            return;
    }
}

// Whether the line goes up and down so often that it fills an area.
bool isNoise(const QCPCurve &curve)
{
    constexpr double fullHeights = 50;
    bool found = false;
    const double height = curve.getValueRange(found).size();
    const QCPCurveDataContainer &points = *curve.data();
    double way = 0;
    for (int i = 1; i < points.size(); ++i)
        way += std::abs(points.at(i)->value - points.at(i - 1)->value);
    return way > fullHeights * height;
}

QCPBars *barsOf(const Chart::Curve &look, QCPAxis &keys, QCPAxis &values)
{
    auto *bars = new QCPBars(&keys, &values);
    bars->setWidth(look.barWidth);
    bars->setBrush(look.color.lighter());
    return bars;
}

template<typename Data>
void addByKey(QCPDataContainer<Data> &container, std::span<const QPointF> points, qsizetype most)
{
    QList<Data> data;
    data.reserve(qsizetype(points.size()));
    for (const QPointF &point : points)
        data.emplace_back(point.x(), point.y());
    container.add(data, std::ranges::is_sorted(data, {}, &Data::key));
    keepNewest(container, most);
}

} // namespace

Chart::Chart(const QString &name, QWidget *parent)
    : QWidget(parent),
      m_plot(new QCustomPlot),
      m_hint(new QCPItemText(m_plot)),
      m_zoomHint(new QCPItemText(m_plot)),
      m_axes{{m_plot->xAxis}, {m_plot->yAxis}, {m_plot->yAxis2}}
{
    setObjectName(name);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setMinimumSize(240, 140);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_plot);

    m_plot->setPlottingHint(QCP::phFastPolylines); // or a pen wider than 1 is a hundred times slower
    m_plot->setLocale(QLocale::c());
    m_plot->setFocusPolicy(Qt::NoFocus);
    m_plot->setAutoAddPlottableToLegend(false);
    m_plot->legend->setBrush(QColor(255, 255, 255, 210));
    m_hint->position->setType(QCPItemPosition::ptAxisRectRatio);
    m_hint->position->setCoords(0.5, 0.5);
    m_hint->setColor(Qt::darkGray);
    m_hint->setText({}); // it comes with one
    m_zoomHint->position->setType(QCPItemPosition::ptAxisRectRatio);
    m_zoomHint->position->setCoords(0, 0);
    m_zoomHint->setPositionAlignment(Qt::AlignTop | Qt::AlignLeft); // the legend is on the right
    m_zoomHint->setPadding({6, 3, 6, 3});
    m_zoomHint->setText("Zoomed. A double click shows everything.");
    m_zoomHint->setBrush(m_plot->legend->brush());
    m_zoomHint->setLayer("legend"); // above the curves
    connect(m_plot, &QCustomPlot::beforeReplot, this, &Chart::fitAxes);
    connect(m_plot, &QCustomPlot::afterLayout, this, [this] { makeRoomForLabels(*m_plot->xAxis); });
    m_plot->axisRect()->setRangeZoomAxes(m_plot->axisRect()->axes());
    followMouse();
    setZoomable(true);
}

void Chart::followMouse()
{
    const auto zoomed = [this] { m_zoomed = m_plot->interactions().testFlag(QCP::iRangeZoom); };
    connect(m_plot->selectionRect(), &QCPSelectionRect::accepted, this, zoomed);
    connect(m_plot, &QCustomPlot::mouseWheel, this, zoomed);
    connect(m_plot, &QCustomPlot::mouseDoubleClick, this, &Chart::resetZoom);
    connect(m_plot, &QCustomPlot::mouseRelease, this, [this](const QMouseEvent *event) {
        const QPoint moved = event->pos() - m_pressedAt;
        int index = 0;
        const QCPAbstractPlottable *clicked =
            event->button() == Qt::LeftButton && moved.manhattanLength() < QApplication::startDragDistance()
                ? m_plot->plottableAt(event->position(), false, &index)
                : nullptr;
        const auto curve =
            std::ranges::find(m_curves, clicked, [](const auto &each) { return each.second.plottable; });
        if (clicked && curve != m_curves.end())
            Q_EMIT pointClicked(curve->first, point(curve->first, index));
    });
    connect(m_plot, &QCustomPlot::mousePress, this,
            [this](const QMouseEvent *event) { m_pressedAt = event->pos(); });
}

int Chart::addAxis(Axis side)
{
    m_axes.push_back({m_plot->axisRect()->addAxis(side == Right ? QCPAxis::atRight : QCPAxis::atLeft)});
    m_plot->axisRect()->setRangeZoomAxes(m_plot->axisRect()->axes());
    return int(m_axes.size()) - 1;
}

void Chart::setAxisTitle(int axis, const QString &title)
{
    m_axes.at(axis).axis->setLabel(title);
    changed();
}

void Chart::setAxisRange(int axis, std::optional<double> min, std::optional<double> max)
{
    m_axes.at(axis).min = min;
    m_axes.at(axis).max = max;
    resetZoom();
}

std::pair<double, double> Chart::shownRange(int axis)
{
    fitAxes();
    const QCPRange range = m_axes.at(axis).axis->range();
    return {range.lower, range.upper};
}

void Chart::setHint(const QString &text)
{
    m_hint->setText(text);
    changed();
}

void Chart::hideGrid()
{
    for (const AxisState &state : m_axes)
        state.axis->grid()->setVisible(false);
    changed();
}

void Chart::putLegendBeside()
{
    auto *side = new QCPLayoutGrid;
    m_plot->plotLayout()->addElement(0, 1, side);
    m_plot->plotLayout()->setColumnStretchFactor(1, 0.001);
    side->setMargins({0, 15, 8, 0});
    side->addElement(0, 0, m_plot->legend);
    side->addElement(1, 0, new QCPLayoutElement);
    side->setRowStretchFactor(0, 0.001);
    changed();
}

int Chart::addCurve(const Curve &curve)
{
    QCPAxis *axis = m_axes.at(curve.axis).axis;
    QCPAbstractPlottable *plottable = nullptr;
    if (curve.barWidth > 0)
        plottable = barsOf(curve, *m_plot->xAxis, *axis);
    else if (curve.inArrivalOrder)
        plottable = new QCPCurve(m_plot->xAxis, axis);
    else
        plottable = m_plot->addGraph(m_plot->xAxis, axis);
    plottable->setPen(QPen(curve.color, curve.width));
    plottable->setName(curve.legend);
    if (!curve.legend.isEmpty())
        plottable->addToLegend();
    m_curves[m_nextCurve] = {plottable, curve};
    changed();
    return m_nextCurve++;
}

void Chart::removeCurve(int curve)
{
    if (const auto removed = m_curves.extract(curve)) {
        m_plot->removePlottable(removed.mapped().plottable);
        changed();
    }
}

void Chart::append(int curve, std::span<const QPointF> points)
{
    CurveState &state = m_curves.at(curve);
    if (auto *graph = qobject_cast<QCPGraph *>(state.plottable)) {
        addByKey(*graph->data(), points, state.look.mostPoints);
    } else if (auto *bars = qobject_cast<QCPBars *>(state.plottable)) {
        addByKey(*bars->data(), points, state.look.mostPoints);
    } else {
        QCPCurveDataContainer &data = *static_cast<QCPCurve *>(state.plottable)->data();
        for (const QPointF &point : points)
            data.add(QCPCurveData(state.arrived++, point.x(), point.y()));
        keepNewest(data, state.look.mostPoints);
    }
    changed();
}

void Chart::clear(int curve)
{
    QCPAbstractPlottable *plottable = m_curves.at(curve).plottable;
    if (auto *graph = qobject_cast<QCPGraph *>(plottable))
        graph->data()->clear();
    else if (auto *bars = qobject_cast<QCPBars *>(plottable))
        bars->data()->clear();
    else
        static_cast<QCPCurve *>(plottable)->data()->clear();
    changed();
}

qsizetype Chart::pointCount(int curve) const
{
    return m_curves.at(curve).plottable->interface1D()->dataCount();
}

QPointF Chart::point(int curve, qsizetype index) const
{
    const QCPPlottableInterface1D *points = m_curves.at(curve).plottable->interface1D();
    return {points->dataMainKey(int(index)), points->dataMainValue(int(index))};
}

void Chart::setZoomable(bool zoomable)
{
    m_plot->setInteraction(QCP::iRangeZoom, zoomable);
    m_plot->setSelectionRectMode(zoomable ? QCP::srmZoom : QCP::srmNone);
    resetZoom();
}

void Chart::resetZoom()
{
    m_zoomed = false;
    changed();
}

void Chart::showEvent(QShowEvent *)
{
    m_plot->replot(QCustomPlot::rpQueuedReplot);
}

void Chart::changed()
{
    if (isVisible())
        m_plot->replot(QCustomPlot::rpQueuedReplot);
}

void Chart::fitAxes()
{
    m_plot->legend->setVisible(m_plot->legend->itemCount() > 0);
    m_hint->setVisible(m_curves.empty());
    m_zoomHint->setVisible(m_zoomed);
    // Smooth edges take three times as long, and noise has none.
    for (const auto &[number, state] : m_curves) {
        if (auto *curve = qobject_cast<QCPCurve *>(state.plottable))
            curve->setAntialiased(!isNoise(*curve));
    }
    for (const auto &[axis, min, max] : m_axes) {
        axis->setVisible(axis == m_plot->xAxis || axis == m_plot->yAxis || !axis->plottables().isEmpty());
        if (!m_zoomed) {
            const std::optional<QCPRange> extent = extentOn(*axis);
            QCPRange range = extent.value_or(axis->range());
            if (range.size() == 0)
                range = {range.lower - 1, range.upper + 1};
            else if (axis != m_plot->xAxis && extent) // a curve along the frame would not be seen
                range = {range.lower - range.size() / 50, range.upper + range.size() / 50};
            axis->setRange(min.value_or(range.lower), max.value_or(range.upper));
        }
        axis->setNumberPrecision(labelDigits(axis->range()));
    }
}

} // namespace widgets
