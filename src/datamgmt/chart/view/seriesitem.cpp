#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {
namespace {

constexpr double markSize = 7;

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

// From values to pixels, without a look at the axis for each of millions. No number where there is no pixel.
class Scale
{
public:
    explicit Scale(const QCPAxis &axis) : m_isLogarithmic(axis.scaleType() == QCPAxis::stLogarithmic)
    {
        const double lower = placeOf(axis.range().lower), upper = placeOf(axis.range().upper);
        const double first = axis.coordToPixel(axis.range().lower);
        m_factor = (axis.coordToPixel(axis.range().upper) - first) / (upper - lower);
        m_offset = first - lower * m_factor;
    }
    double operator()(double value) const { return m_offset + placeOf(value) * m_factor; }

private:
    double placeOf(double value) const { return m_isLogarithmic ? std::log(value) : value; }

    bool m_isLogarithmic;
    double m_factor = 1, m_offset = 0;
};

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

// The part of a line within `bounds`; painters lose their way among coordinates of millions of pixels.
std::optional<QLineF> clipped(const QLineF &line, const QRectF &bounds)
{
    double from = 0, to = 1;
    const auto cut = [&](double start, double delta, double low, double high) {
        if (delta == 0)
            return start >= low && start <= high;
        const auto [first, second] = std::minmax((low - start) / delta, (high - start) / delta);
        from = std::max(from, first);
        to = std::min(to, second);
        return from <= to;
    };
    if (!cut(line.x1(), line.dx(), bounds.left(), bounds.right())
        || !cut(line.y1(), line.dy(), bounds.top(), bounds.bottom()))
        return std::nullopt;
    return QLineF(line.pointAt(from), line.pointAt(to));
}

void appendClipped(std::vector<QPolygonF> &lines, QPolygonF line, const QRectF &clip)
{
    constexpr double room = 1000;
    const QRectF bounds = clip.adjusted(-room, -room, room, room);
    if (line.isEmpty())
        return;
    if (bounds.contains(line.boundingRect()) || line.size() == 1) {
        lines.push_back(std::move(line));
        return;
    }
    QPolygonF current;
    for (qsizetype i = 1; i < line.size(); ++i) {
        const std::optional<QLineF> part = clipped({line[i - 1], line[i]}, bounds);
        if (part && !current.isEmpty() && current.last() != part->p1())
            lines.push_back(std::exchange(current, {}));
        if (part && current.isEmpty())
            current << part->p1();
        if (part)
            current << part->p2();
    }
    if (!current.isEmpty())
        lines.push_back(std::move(current));
}

double distanceTo(const QLineF &line, QPointF point)
{
    const QPointF delta = line.p2() - line.p1(), offset = point - line.p1();
    const double square = QPointF::dotProduct(delta, delta);
    const double along = square > 0 ? std::clamp(QPointF::dotProduct(offset, delta) / square, 0.0, 1.0) : 0;
    return QLineF(line.pointAt(along), point).length();
}

} // namespace

void SeriesItem::Extent::add(double value)
{
    min = std::min(min, value);
    max = std::max(max, value);
    if (value > 0)
        smallestPositive = std::min(smallestPositive, value);
}

std::optional<QCPRange> SeriesItem::Extent::range(bool onlyPositive) const
{
    const double lower = onlyPositive ? smallestPositive : min;
    if (!(lower <= max))
        return std::nullopt;
    QCPRange range; // whose constructor puts the ends in order
    range.lower = lower;
    range.upper = max;
    return range;
}

bool SeriesItem::Picture::isFor(const Picture &other) const
{
    return x == other.x && y == other.y && xScale == other.xScale && yScale == other.yScale
           && clip == other.clip && hasMarks == other.hasMarks;
}

SeriesItem::SeriesItem(QCPAxis *x, QCPAxis *y, Series series)
    : QCPAbstractPlottable(x, y), m_series(std::move(series))
{
    const Values &xs = *m_series.x, &ys = *m_series.y;
    double last = -std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < xs.size(); ++i) {
        m_isAscending = m_isAscending && xs[i] >= last;
        last = xs[i];
        if (std::isfinite(xs[i]) && std::isfinite(ys[i])) {
            m_x.add(xs[i]);
            m_y.add(ys[i]);
        }
    }
}

void SeriesItem::setLook(const SeriesLook &look)
{
    m_look = look;
    setPen(penOf(look));
    setName(look.legend);
}

std::optional<QCPRange> SeriesItem::extentOfX(bool onlyPositive) const
{
    return m_x.range(onlyPositive);
}

std::optional<QCPRange> SeriesItem::extentOfY(bool onlyPositive) const
{
    return m_y.range(onlyPositive);
}

QCPRange SeriesItem::getKeyRange(bool &found, QCP::SignDomain domain) const
{
    const std::optional<QCPRange> range = extentOfX(domain == QCP::sdPositive);
    found = range.has_value();
    return range.value_or(QCPRange());
}

QCPRange SeriesItem::getValueRange(bool &found, QCP::SignDomain domain, const QCPRange &) const
{
    const std::optional<QCPRange> range = extentOfY(domain == QCP::sdPositive);
    found = range.has_value();
    return range.value_or(QCPRange());
}

std::pair<size_t, size_t> SeriesItem::shownPoints() const
{
    const Values &x = *m_series.x;
    if (!m_isAscending)
        return {0, x.size()};
    // With a neighbour on either side, from which the line comes in.
    const QCPRange range = keyAxis()->range();
    const auto first = std::ranges::lower_bound(x, range.lower),
               last = std::ranges::upper_bound(x, range.upper);
    return {size_t(std::max<ptrdiff_t>(first - x.begin() - 1, 0)),
            std::min(size_t(last - x.begin()) + 1, x.size())};
}

const SeriesItem::Picture &SeriesItem::picture() const
{
    Picture wanted{.x = keyAxis()->range(),
                   .y = valueAxis()->range(),
                   .xScale = keyAxis()->scaleType(),
                   .yScale = valueAxis()->scaleType(),
                   .clip = clipRect(),
                   .hasMarks = m_look.marks.has_value(),
                   .lines = {},
                   .marks = {}};
    if (!wanted.isFor(m_picture)) {
        const auto [first, last] = shownPoints();
        if (!m_series.onlyMarks)
            addLines(wanted, first, last);
        if (m_look.marks)
            addMarks(wanted, first, last);
        m_picture = std::move(wanted);
    }
    return m_picture;
}

void SeriesItem::addLines(Picture &picture, size_t first, size_t last) const
{
    const Values &xs = *m_series.x, &ys = *m_series.y;
    const Scale toX(*keyAxis()), toY(*valueAxis());
    const double left = picture.clip.left(), right = picture.clip.right() + 1;
    for (size_t i = first; i < last;) {
        QPolygonF line;
        {
            Column column(line);
            int lastSide = 0;
            std::optional<QPointF> waiting; // outside, and drawn only when the line comes in from there
            for (; i < last; ++i) {
                const QPointF point(toX(xs[i]), toY(ys[i]));
                if (!std::isfinite(point.x()) || !std::isfinite(point.y()))
                    break;
                const int side = point.x() < left ? -1 : point.x() > right ? 1 : 0;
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
        appendClipped(picture.lines, std::move(line), picture.clip);
        while (i < last && !(std::isfinite(toX(xs[i])) && std::isfinite(toY(ys[i]))))
            ++i;
    }
}

void SeriesItem::addMarks(Picture &picture, size_t first, size_t last) const
{
    const Scale toX(*keyAxis()), toY(*valueAxis());
    const QRect clip = picture.clip;
    std::vector<bool> isTaken(size_t(clip.width()) * size_t(clip.height()));
    for (size_t i = first; i < last; ++i) {
        const QPointF point(toX((*m_series.x)[i]), toY((*m_series.y)[i]));
        if (!QRectF(clip).contains(point))
            continue;
        const size_t column = size_t(point.x()) - size_t(clip.left()),
                     row = size_t(point.y()) - size_t(clip.top());
        const size_t pixel = row * size_t(clip.width()) + column;
        if (pixel >= isTaken.size() || isTaken[pixel])
            continue;
        isTaken[pixel] = true;
        picture.marks << point;
    }
}

void SeriesItem::drawCurve(QCPPainter *painter, int width) const
{
    QPen pen = this->pen();
    pen.setWidth(width);
    applyDefaultAntialiasingHint(painter);
    painter->setPen(pen);
    const Picture &picture = this->picture();
    for (const QPolygonF &line : picture.lines) {
        if (line.size() == 1)
            painter->drawPoint(line.first());
        // A wide pen joins a polyline's parts at great cost. A dashed one needs the whole line.
        else if (width > 1 && pen.style() == Qt::SolidLine)
            for (qsizetype i = 1; i < line.size(); ++i)
                painter->drawLine(QLineF(line[i - 1], line[i]));
        else
            painter->drawPolyline(line);
    }
    if (!m_look.marks)
        return;
    const QCPScatterStyle mark(shapeOf(*m_look.marks), pen.color(), pen.color(),
                               *m_look.marks == PointerStyle::SmallDot ? markSize / 2 : markSize);
    mark.applyTo(painter, pen);
    for (const QPointF &point : picture.marks)
        mark.drawShape(painter, point);
}

void SeriesItem::drawIcon(QCPPainter *painter, const QRectF &rect) const
{
    painter->setPen(pen());
    if (!m_series.onlyMarks)
        painter->drawLine(QLineF(rect.left(), rect.center().y(), rect.right(), rect.center().y()));
    if (!m_look.marks)
        return;
    const QCPScatterStyle mark(shapeOf(*m_look.marks), pen().color(), pen().color(), markSize);
    mark.applyTo(painter, pen());
    mark.drawShape(painter, rect.center());
}

std::optional<size_t> SeriesItem::pointAt(QPointF position) const
{
    constexpr double reach = 4;
    const Picture &picture = this->picture();
    const double tolerance = reach + m_look.width / 2.0;
    const bool isHit =
        std::ranges::any_of(picture.lines,
                            [&](const QPolygonF &line) {
                                for (qsizetype i = 1; i < line.size(); ++i) {
                                    if (distanceTo({line[i - 1], line[i]}, position) <= tolerance)
                                        return true;
                                }
                                return line.size() == 1
                                       && QLineF(line.first(), position).length() <= tolerance;
                            })
        || std::ranges::any_of(picture.marks, [&](const QPointF &mark) {
               return QLineF(mark, position).length() <= tolerance + markSize / 2;
           });
    if (!isHit)
        return std::nullopt;

    const Scale toX(*keyAxis()), toY(*valueAxis());
    const auto [first, last] = shownPoints();
    std::optional<size_t> nearest;
    double least = std::numeric_limits<double>::infinity();
    for (size_t i = first; i < last; ++i) {
        const double dx = toX((*m_series.x)[i]) - position.x(), dy = toY((*m_series.y)[i]) - position.y();
        if (const double square = dx * dx + dy * dy; square < least) {
            least = square;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace datamgmt
