/*
 * Draws the user's annotations and lines and finds those under the pointer. Their positions are
 * stored as axis values and turned into pixels at each use through pixelOf(), so drawing and hit
 * tests agree after a zoom without anything to refresh. Where items overlap, annotationAt() and
 * lineEndAt() search backwards and find the one that was drawn last.
 */
#include "datamgmt/chart/view/placeditems.h"

#include "datamgmt/chart/view/clipping.h"

namespace datamgmt {
namespace {

// Its point on the start of the line, its wings opening towards the end.
QPolygonF arrowHead(const QLineF &line)
{
    constexpr double length = 10, halfAngle = 25;
    // A line without length has no direction and gets 90 degrees, its wings upwards. For a line to
    // the right the angle is 0, and the wings end about 9 pixels right of the tip, 4 above and 4
    // below it.
    const double angle = line.isNull() ? 90 : line.angle();
    const QPointF tip = line.p1();
    return {tip, tip + QLineF::fromPolar(length, angle + halfAngle).p2(),
            tip + QLineF::fromPolar(length, angle - halfAngle).p2()};
}

} // namespace

// An axis that a damaged file names counts as the last.
QPointF PlacedItems::pixelOf(double x, double y, quint8 axis) const
{
    return {m_axes[XAxis]->coordToPixel(x), m_axes[std::min<int>(axis, AddRightAxis)]->coordToPixel(y)};
}

// The inverse of pixelOf(), with the same limit on the axis, so that a round trip stays on one
// axis.
QPointF PlacedItems::valueAt(QPointF pixel, quint8 axis) const
{
    return {m_axes[XAxis]->pixelToCoord(pixel.x()),
            m_axes[std::min<int>(axis, AddRightAxis)]->pixelToCoord(pixel.y())};
}

QRectF PlacedItems::rectOf(const TAnnotation &annotation) const
{
    const QFontMetricsF metrics(chartFont(annotation.Font));
    // The anchor is the middle of the left edge: at y 50, a text 16 high spans 42 to 58.
    const QPointF anchor = pixelOf(annotation.XPos, annotation.YPos, annotation.Axis);
    const QSizeF size(metrics.horizontalAdvance(annotation.Text), metrics.height());
    return {anchor - QPointF(0, size.height() / 2), size};
}

QLineF PlacedItems::pixelsOf(const TLine &line) const
{
    return {pixelOf(line.XPosStart, line.YPosStart, line.Axis),
            pixelOf(line.XPosEnd, line.YPosEnd, line.Axis)};
}

std::optional<size_t> PlacedItems::annotationAt(QPointF position) const
{
    for (size_t i = m_content.annotations.size(); i-- > 0;) {
        if (rectOf(m_content.annotations[i]).contains(position))
            return i;
    }
    return std::nullopt;
}

std::vector<size_t> PlacedItems::linesAt(QPointF position) const
{
    constexpr double reach = 3;
    std::vector<size_t> found;
    for (size_t i = 0; i < m_content.lines.size(); ++i) {
        const QLineF line = pixelsOf(m_content.lines[i]);
        // A line less than half a pixel wide is hit between its ends, give or take the reach.
        // Others are hit along their extension too: for one from (0, 0) to (100, 0), the pointer
        // at (250, 2) is 2 away and hits.
        const bool isVertical = std::abs(line.dx()) < 0.5;
        // The braces make minmax() return values; with two plain arguments it would return
        // references to temporaries.
        const auto [top, bottom] = std::minmax({line.y1(), line.y2()});
        const QLineF normal = line.normalVector().unitVector();
        const QPointF offset = position - line.p1();
        const double distance = offset.x() * normal.dx() + offset.y() * normal.dy();
        const bool isHit = isVertical ? std::abs(offset.x()) <= reach && position.y() >= top - reach
                                            && position.y() <= bottom + reach
                                      : std::abs(distance) <= reach;
        if (isHit)
            found.push_back(i);
    }
    return found;
}

std::optional<PlacedItems::LineEnd> PlacedItems::lineEndAt(QPointF position) const
{
    constexpr double reach = 5;
    const auto isNear = [&](QPointF end) {
        return std::abs(end.x() - position.x()) < reach && std::abs(end.y() - position.y()) < reach;
    };
    for (size_t i = m_content.lines.size(); i-- > 0;) {
        const QLineF line = pixelsOf(m_content.lines[i]);
        // When both ends are near, the start is taken.
        if (isNear(line.p1()) || isNear(line.p2()))
            return LineEnd{i, isNear(line.p1())};
    }
    return std::nullopt;
}

void PlacedItems::draw(QCPPainter *painter)
{
    const QRectF bounds = paintableAround(clipRect());
    for (const TAnnotation &annotation : m_content.annotations) {
        const QRectF rect = rectOf(annotation);
        if (!bounds.intersects(rect))
            continue;
        // The white ground hides the curves behind the text.
        painter->fillRect(rect, Qt::white);
        painter->setFont(chartFont(annotation.Font));
        painter->setPen(printing::toQColor(annotation.Font.Color));
        painter->drawText(rect, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextDontClip | Qt::TextSingleLine,
                          annotation.Text);
    }
    painter->setPen(QPen(Qt::black, 1));
    painter->setBrush(Qt::black);
    for (const TLine &line : m_content.lines) {
        const QLineF pixels = pixelsOf(line);
        if (const std::optional<QLineF> visible = clipped(pixels, bounds))
            painter->drawLine(*visible);
        // The head is built from the uncut line, so that it keeps its direction. It is left out
        // when the start lies outside.
        if (line.Arrow && bounds.contains(pixels.p1()))
            painter->drawPolygon(arrowHead(pixels));
    }
}

} // namespace datamgmt
