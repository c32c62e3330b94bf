#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {
namespace {

QCPScatterStyle::ScatterShape shapeOf(PointerStyle style)
{
    using enum PointerStyle;
    switch (style) {
    case Circle:
        return QCPScatterStyle::ssCircle;
    case Triangle:
        return QCPScatterStyle::ssTriangle;
    case DownTriangle:
        return QCPScatterStyle::ssTriangleInverted;
    case Cross:
        return QCPScatterStyle::ssPlus;
    case DiagCross:
        return QCPScatterStyle::ssCross;
    case Star:
        return QCPScatterStyle::ssStar;
    case Diamond:
        return QCPScatterStyle::ssDiamond;
    case SmallDot:
        return QCPScatterStyle::ssDisc;
    default:
        return QCPScatterStyle::ssSquare;
    }
}

QPen penOf(const SeriesLook &look)
{
    static constexpr Qt::PenStyle styles[] = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                              Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    return QPen(printing::toQColor(look.color), look.width,
                look.style < std::size(styles) ? styles[look.style] : Qt::SolidLine);
}

bool isIn(double value, QCP::SignDomain domain)
{
    return std::isfinite(value)
           && (domain == QCP::sdBoth || (domain == QCP::sdPositive ? value > 0 : value < 0));
}

// Of all the points in one column of pixels, the first, the lowest, the highest and the last draw the same.
class Column
{
public:
    explicit Column(QPolygonF &line) : m_line(line) {}
    ~Column() { close(); }

    void add(QPointF point)
    {
        const double column = std::floor(point.x());
        if (m_count > 0 && column != m_column)
            close();
        if (m_count++ == 0) {
            m_column = column;
            m_first = m_low = m_high = point;
        }
        if (point.y() < m_low.y())
            m_low = point;
        if (point.y() > m_high.y())
            m_high = point;
        m_last = point;
    }

private:
    void close()
    {
        if (m_count > 0)
            m_line << m_first;
        if (m_count > 3)
            m_line << m_low << m_high;
        else if (m_count == 3)
            m_line << (m_low != m_first && m_low != m_last ? m_low : m_high);
        if (m_count > 1)
            m_line << m_last;
        m_count = 0;
    }

    QPolygonF &m_line;
    QPointF m_first, m_low, m_high, m_last;
    double m_column = 0;
    qsizetype m_count = 0;
};

} // namespace

SeriesItem::SeriesItem(QCPAxis *x, QCPAxis *y, Series series)
    : QCPAbstractPlottable(x, y), m_series(std::move(series))
{}

void SeriesItem::setLook(const SeriesLook &look)
{
    m_look = look;
    setPen(penOf(look));
    setName(look.legend);
}

QCPRange SeriesItem::getKeyRange(bool &found, QCP::SignDomain domain) const
{
    QCPRange range;
    found = false;
    for (size_t i = 0; i < m_series.x->size(); ++i) {
        const double x = (*m_series.x)[i];
        if (!isIn(x, domain) || !std::isfinite((*m_series.y)[i]))
            continue;
        range = found ? QCPRange(std::min(range.lower, x), std::max(range.upper, x)) : QCPRange(x, x);
        found = true;
    }
    return range;
}

QCPRange SeriesItem::getValueRange(bool &found, QCP::SignDomain domain, const QCPRange &keys) const
{
    const bool isLimited = keys != QCPRange();
    QCPRange range;
    found = false;
    for (size_t i = 0; i < m_series.y->size(); ++i) {
        const double y = (*m_series.y)[i];
        if (!isIn(y, domain) || (isLimited && !keys.contains((*m_series.x)[i])))
            continue;
        range = found ? QCPRange(std::min(range.lower, y), std::max(range.upper, y)) : QCPRange(y, y);
        found = true;
    }
    return range;
}

double SeriesItem::selectTest(const QPointF &position, bool, QVariant *details) const
{
    constexpr double notHit = -1;
    double nearest = std::numeric_limits<double>::max();
    for (size_t i = 0; i < m_series.x->size(); ++i) {
        const QPointF point = coordsToPixels((*m_series.x)[i], (*m_series.y)[i]);
        const double distance = QLineF(point, position).length();
        if (distance < nearest) {
            nearest = distance;
            if (details)
                *details = qsizetype(i);
        }
    }
    return nearest == std::numeric_limits<double>::max() ? notHit : nearest;
}

std::vector<QPolygonF> SeriesItem::visibleLines() const
{
    std::vector<QPolygonF> lines;
    const QRectF clip = clipRect();
    const Values &x = *m_series.x, &y = *m_series.y;
    const auto isLeftOrRight = [&](size_t i, double &side) {
        const double pixel = keyAxis()->coordToPixel(x[i]);
        side = pixel < clip.left() ? -1 : pixel > clip.right() ? 1 : 0;
        return pixel;
    };
    for (size_t i = 0; i < x.size();) {
        QPolygonF line;
        {
            Column column(line);
            double lastSide = 0;
            std::optional<QPointF> waiting; // outside, and drawn only when the line comes in from there
            for (; i < x.size() && std::isfinite(y[i]) && std::isfinite(x[i]); ++i) {
                double side = 0;
                const double pixel = isLeftOrRight(i, side);
                const QPointF point(pixel, valueAxis()->coordToPixel(y[i]));
                if (side != 0 && side == lastSide) {
                    waiting = point;
                } else {
                    if (waiting)
                        column.add(*std::exchange(waiting, std::nullopt));
                    column.add(point);
                }
                lastSide = side;
            }
        }
        if (!line.isEmpty())
            lines.push_back(std::move(line));
        while (i < x.size() && !(std::isfinite(y[i]) && std::isfinite(x[i])))
            ++i;
    }
    return lines;
}

void SeriesItem::draw(QCPPainter *painter)
{
    applyDefaultAntialiasingHint(painter);
    painter->setPen(pen());
    if (!m_series.onlyMarks) {
        for (const QPolygonF &line : visibleLines())
            painter->drawPolyline(line);
    }
    if (m_look.marks)
        drawMarks(painter);
}

void SeriesItem::drawMarks(QCPPainter *painter) const
{
    constexpr double size = 7;
    const QCPScatterStyle mark(shapeOf(*m_look.marks), pen().color(), pen().color(),
                               *m_look.marks == PointerStyle::SmallDot ? size / 2 : size);
    mark.applyTo(painter, pen());
    const QRectF clip = clipRect();
    QPoint last(-1, -1);
    for (size_t i = 0; i < m_series.x->size(); ++i) {
        const QPointF point = coordsToPixels((*m_series.x)[i], (*m_series.y)[i]);
        if (!clip.contains(point) || point.toPoint() == last)
            continue;
        last = point.toPoint();
        mark.drawShape(painter, point);
    }
}

void SeriesItem::drawLegendIcon(QCPPainter *painter, const QRectF &rect) const
{
    painter->setPen(pen());
    painter->drawLine(QLineF(rect.left(), rect.center().y(), rect.right(), rect.center().y()));
}

} // namespace datamgmt
