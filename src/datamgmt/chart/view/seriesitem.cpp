/*
 * Draws one series as a curve with marks, and tells which of its points lies under the mouse.
 * SeriesPoints turns the values into pixels; picture() keeps the result until the axes, the clip
 * or the presence of marks change. drawCurve() and pointAt() both go through that picture, so what
 * can be hit is what is drawn. Colour, width and line style are applied while drawing and leave
 * the picture as it is.
 */
#include "datamgmt/chart/view/seriesitem.h"

namespace datamgmt {
namespace {

constexpr double markSize = 7;
constexpr int lonePointSize = 5; // of one without a line: a test's first cycle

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
    // Values that no case names get a square.
    default:
        return QCPScatterStyle::ssSquare;
    }
}

QPen penOf(const SeriesLook &look)
{
    static constexpr Qt::PenStyle styles[] = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                              Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    // A style beyond the seven entries of the table is drawn solid; 5 draws no line.
    return QPen(printing::toQColor(look.color), look.width,
                look.style < std::size(styles) ? styles[look.style] : Qt::SolidLine);
}

double distanceTo(const QLineF &line, QPointF point)
{
    const QPointF delta = line.p2() - line.p1(), offset = point - line.p1();
    const double square = QPointF::dotProduct(delta, delta);
    // The foot of the perpendicular is held between the ends. From (0, 0) to (10, 0), the point
    // (13, 4) gives 1.3, cut to 1, and a distance of 5. A segment without length measures from its
    // start.
    const double along = square > 0 ? std::clamp(QPointF::dotProduct(offset, delta) / square, 0.0, 1.0) : 0;
    return QLineF(line.pointAt(along), point).length();
}

} // namespace

bool SeriesItem::Picture::isFor(const Picture &other) const
{
    // Where the marks lie doesn't depend on their shape, so a change of shape keeps the picture.
    return x == other.x && y == other.y && xScale == other.xScale && yScale == other.yScale
           && clip == other.clip && hasMarks == other.hasMarks;
}

// m_points reads m_series because the parameter has been moved from by then, which relies on
// m_series being declared first. `beginning` may be null and isn't kept.
SeriesItem::SeriesItem(QCPAxis *x, QCPAxis *y, Series series, const SeriesPoints *beginning)
    : QCPAbstractPlottable(x, y), m_series(std::move(series)), m_points(m_series.x, m_series.y, beginning)
{}

void SeriesItem::setLook(const SeriesLook &look)
{
    m_look = look;
    setPen(penOf(look));
    setName(look.legend);
}

QCPRange SeriesItem::getKeyRange(bool &found, QCP::SignDomain domain) const
{
    // The positive domain, which logarithmic axes ask for, starts at the smallest value above
    // zero. Without a usable point `found` is false and the range returned means nothing.
    const std::optional<QCPRange> range = m_points.extentOfX().range(domain == QCP::sdPositive);
    found = range.has_value();
    return range.value_or(QCPRange());
}

QCPRange SeriesItem::getValueRange(bool &found, QCP::SignDomain domain, const QCPRange &) const
{
    const std::optional<QCPRange> range = m_points.extentOfY().range(domain == QCP::sdPositive);
    found = range.has_value();
    return range.value_or(QCPRange());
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
    // The points are gone through on a mismatch alone; another call for the same axes, as from
    // pointAt(), costs a comparison.
    if (!wanted.isFor(m_picture)) {
        if (!m_series.onlyMarks)
            wanted.lines = m_points.lines(ground());
        if (m_look.marks)
            wanted.marks = m_points.marks(ground());
        m_picture = std::move(wanted);
    }
    return m_picture;
}

// The width is a parameter because the overlay draws the same curve again, often wider, to
// highlight it.
void SeriesItem::drawCurve(QCPPainter *painter, int width) const
{
    QPen pen = this->pen();
    pen.setWidth(width);
    applyDefaultAntialiasingHint(painter);
    painter->setPen(pen);
    const Picture &picture = this->picture();
    const bool isSmooth = painter->antialiasing();
    for (const QPolygonF &line : picture.lines) {
        // Smooth edges take ten times as long, and a line that fills whole areas has none.
        const bool isDense = line.size() > 2 * clipRect().width();
        // In a plot 800 pixels wide, lines of more than 1600 points go without smoothing.
        painter->setRenderHint(QPainter::Antialiasing, isSmooth && !isDense);
        // A polyline of one point would show nothing, so it becomes a round dot at least 5 pixels
        // wide.
        if (line.size() == 1) {
            painter->setPen(QPen(pen.color(), std::max(width, lonePointSize), Qt::SolidLine, Qt::RoundCap));
            painter->drawPoint(line.first());
            painter->setPen(pen);
        }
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
    // A pen 3 wide gives 5.5 pixels to either side of a segment; marks add half their size, 3.5.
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

    // The hit may lie midway along a segment, so the point returned can be far from the position.
    // This search goes through the shown points again, which is why it waits for a hit.
    return m_points.nearest(position, ground());
}

} // namespace datamgmt
