#include "datamgmt/chart/view/seriesitem.h"

#include "datamgmt/chart/view/clipping.h"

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
    double valueAt(double pixel) const
    {
        const double place = (pixel - m_offset) / m_factor;
        return m_isLogarithmic ? std::exp(place) : place;
    }

private:
    double placeOf(double value) const { return m_isLogarithmic ? std::log(value) : value; }

    bool m_isLogarithmic;
    double m_factor = 1, m_offset = 0;
};

// Of all the points in one column of pixels, the first, the highest, the lowest and the last draw the same.
struct Column {
    QPointF first, top, bottom, last;
    size_t count = 0;

    void add(QPointF point)
    {
        if (count++ == 0)
            first = top = bottom = point;
        if (point.y() < top.y())
            top = point;
        if (point.y() > bottom.y())
            bottom = point;
        last = point;
    }
    void moveTo(QPolygonF &line)
    {
        if (count > 0)
            line << first;
        if (count > 2)
            line << top << bottom;
        if (count > 1)
            line << last;
        count = 0;
    }
};

void appendClipped(std::vector<QPolygonF> &lines, QPolygonF line, const QRectF &clip)
{
    const QRectF bounds = paintableAround(clip);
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
        } else {
            m_hasGaps = true;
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
            isOneLine() ? addOneLine(wanted, first, last) : addLines(wanted, first, last);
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
        Column column;
        double place = 0;
        const auto add = [&](QPointF point) {
            if (std::floor(point.x()) != place)
                column.moveTo(line);
            place = std::floor(point.x());
            column.add(point);
        };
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
                    add(*std::exchange(waiting, std::nullopt));
                add(point);
            }
            lastSide = side;
        }
        column.moveTo(line);
        appendClipped(picture.lines, std::move(line), picture.clip);
        while (i < last && !(std::isfinite(toX(xs[i])) && std::isfinite(toY(ys[i]))))
            ++i;
    }
}

bool SeriesItem::isOneLine() const
{
    return m_isAscending && !m_hasGaps && (keyAxis()->scaleType() == QCPAxis::stLinear || m_x.min > 0)
           && (valueAxis()->scaleType() == QCPAxis::stLinear || m_y.min > 0);
}

// Along X and without gaps, the millions in a column need nothing but a look for the lowest and the highest.
void SeriesItem::addOneLine(Picture &picture, size_t first, size_t last) const
{
    const Values &xs = *m_series.x, &ys = *m_series.y;
    const Scale toX(*keyAxis()), toY(*valueAxis());
    QPolygonF line;
    for (size_t i = first; i < last;) {
        const double x = toX(xs[i]);
        const auto begin = xs.begin() + ptrdiff_t(i);
        const auto next =
            std::lower_bound(begin + 1, xs.begin() + ptrdiff_t(last), toX.valueAt(std::floor(x) + 1));
        const size_t end = size_t(next - xs.begin());
        double low = ys[i], high = ys[i];
        for (size_t at = i + 1; at < end; ++at) {
            low = std::min(low, ys[at]);
            high = std::max(high, ys[at]);
        }
        Column{.first = {x, toY(ys[i])},
               .top = {x, toY(high)},
               .bottom = {x, toY(low)},
               .last = {toX(xs[end - 1]), toY(ys[end - 1])},
               .count = end - i}
            .moveTo(line);
        i = end;
    }
    appendClipped(picture.lines, std::move(line), picture.clip);
}

void SeriesItem::addMarks(Picture &picture, size_t first, size_t last) const
{
    const Scale toX(*keyAxis()), toY(*valueAxis());
    const QRect clip = picture.clip;
    // Marks that lie a pixel apart look like one.
    constexpr int cell = 2;
    const size_t columns = size_t(clip.width() / cell + 1);
    std::vector<bool> isTaken(columns * size_t(clip.height() / cell + 1));
    for (size_t i = first; i < last; ++i) {
        const QPointF point(toX((*m_series.x)[i]), toY((*m_series.y)[i]));
        if (!QRectF(clip).contains(point))
            continue;
        const size_t column = size_t(point.x() - clip.left()) / cell,
                     row = size_t(point.y() - clip.top()) / cell;
        if (isTaken[row * columns + column])
            continue;
        isTaken[row * columns + column] = true;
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
