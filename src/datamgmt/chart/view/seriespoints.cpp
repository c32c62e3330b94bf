/*
 * Boils a series down to the few pixels that a plot needs of it. The constructor goes through the
 * values and notes their extents, whether x ascends, whether there are gaps, and a summary of each
 * block of points. lines() picks its way by those notes: addOneLine() jumps from column to column
 * where x ascends without gaps, while addLines() goes from point to point and leaves out repeated
 * pieces. Both start from shownPoints(), as do marks() and nearest().
 */
#include "datamgmt/chart/view/seriespoints.h"

#include "datamgmt/chart/view/clipping.h"

namespace datamgmt {
namespace {

// From values to pixels, without a look at the axis for each of millions. No number where there is no pixel.
class Scale
{
public:
    explicit Scale(const QCPAxis &axis) : m_isLogarithmic(axis.scaleType() == QCPAxis::stLogarithmic)
    {
        const double lower = placeOf(axis.range().lower), upper = placeOf(axis.range().upper);
        const double first = axis.coordToPixel(axis.range().lower);
        // For a range of 1 to 100 over 200 pixels, a logarithmic axis gets a factor of 200 / ln
        // 100, about 43.4, and the value 10 lands on pixel 100.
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
    // On a logarithmic axis zero gives minus infinity and a negative value NaN, which the callers
    // treat as a gap.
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
    // A column of one point gives one, of two both, and of a thousand four: first, top, bottom,
    // last. The count goes back to zero, so the column can be filled again.
    template<typename Line>
    void moveTo(Line &line)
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
        // A part that doesn't start where the last one ended means that the line left the bounds
        // in between, so a new one begins: inside, outside, inside gives two lines.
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

// Cycles that are drawn over each other run through the same pixels thousands of times. Once is enough.
class LineOfCycles
{
public:
    LineOfCycles(std::vector<QPolygonF> &lines, const QRect &clip) : m_lines(lines), m_clip(clip) {}

    LineOfCycles &operator<<(QPointF point)
    {
        const QPoint pixel = point.toPoint();
        const bool isNear = fitTable.contains(pixel);
        // A known piece ends the line, and its end point starts the next. noteWhetherDrawn() comes
        // last in the condition because it enters the piece, and that needs both ends within the
        // table's range.
        if (!m_line.isEmpty() && isNear && m_isLastNear && noteWhetherDrawn(m_lastPixel, pixel)) {
            endPiece();
            m_isRepeated = true;
        }
        m_line << point;
        m_lastPixel = pixel;
        m_isLastNear = isNear;
        return *this;
    }
    void end()
    {
        endPiece();
        m_isRepeated = false;
    }

private:
    void endPiece()
    {
        // The lone point left after a repeated piece is dropped. One that stands alone in its
        // stretch is kept, to be drawn as a dot.
        if (m_line.size() > 1 || !m_isRepeated)
            appendClipped(m_lines, m_line, m_clip);
        m_line.resize(0);
    }

    // Whether the table knows this piece, which it does from now on. A piece that later ones of its row have
    // pushed out is drawn again.
    bool noteWhetherDrawn(QPoint from, QPoint to)
    {
        // Four coordinates of 16 bits make one number: (1, 2) to (3, 4) is 0x0001000200030004. The
        // way back is another piece.
        const quint64 piece = quint64(quint16(from.x())) << 48 | quint64(quint16(from.y())) << 32
                              | quint64(quint16(to.x())) << 16 | quint16(to.y());
        constexpr quint64 spread = 0x9E37'79B9'7F4A'7C15;
        Row &row = m_drawn[piece * spread >> (64 - tableBits)];
        if (std::ranges::find(row, piece) != row.end())
            return true;
        // The newest goes in front and the last of the four falls out.
        std::shift_right(row.begin(), row.end(), 1);
        row.front() = piece;
        return false;
    }

    using Row = std::array<quint64, 4>;
    static constexpr int tableBits = 14;
    // From -32768 to 32767. Beyond that, coordinates would lose bits in the key and different
    // pieces would look alike.
    static constexpr QRect fitTable{-0x8000, -0x8000, 0x10000, 0x10000}; // 16 bits are enough

    std::vector<QPolygonF> &m_lines;
    const QRect m_clip;
    QPolygonF m_line;
    QPoint m_lastPixel;
    bool m_isLastNear = false;
    bool m_isRepeated = false; // what comes before this piece of the line is drawn
    std::vector<Row> m_drawn = std::vector<Row>(size_t(1) << tableBits);
};

} // namespace

void SeriesPoints::Extent::add(double value)
{
    min = std::min(min, value);
    max = std::max(max, value);
    if (value > 0)
        smallestPositive = std::min(smallestPositive, value);
}

void SeriesPoints::Extent::add(const Extent &other)
{
    min = std::min(min, other.min);
    max = std::max(max, other.max);
    smallestPositive = std::min(smallestPositive, other.smallestPositive);
}

std::optional<QCPRange> SeriesPoints::Extent::range(bool onlyPositive) const
{
    const double lower = onlyPositive ? smallestPositive : min;
    if (!(lower <= max))
        return std::nullopt;
    QCPRange range; // whose constructor puts the ends in order
    range.lower = lower;
    range.upper = max;
    return range;
}

SeriesPoints::SeriesPoints(ValuesPtr x, ValuesPtr y, const SeriesPoints *beginning)
    : m_xs(std::move(x)), m_ys(std::move(y))
{
    size_t known = 0;
    if (beginning) {
        m_x = beginning->m_x;
        m_y = beginning->m_y;
        m_isAscending = beginning->m_isAscending;
        m_hasGaps = beginning->m_hasGaps;
        m_blocks = beginning->m_blocks;
        // Whole blocks alone are taken over: of two and a half, the half is read again. Its values
        // are already in the extents and flags, where adding them twice changes nothing.
        known = beginning->m_xs->size() / blockSize * blockSize;
        m_blocks.resize(known / blockSize);
    }
    lookAtPoints(known);
}

bool SeriesPoints::isBeginningOf(const Series &series) const
{
    // Compares where the values are stored and not the values themselves. That is quick, but
    // relies on those already read staying as they were. An empty series begins nothing.
    return !m_xs->empty() && m_xs->data() == series.x->data() && m_ys->data() == series.y->data()
           && m_xs->size() <= series.x->size();
}

void SeriesPoints::lookAtPoints(size_t first)
{
    const NumberList<double> &xs = *m_xs, &ys = *m_ys;
    double last = first > 0 ? xs[first - 1] : -std::numeric_limits<double>::infinity();
    for (; first < xs.size(); first += blockSize) {
        Extent ofBlockX, ofBlock;
        bool hasGaps = false;
        for (size_t i = first; i < std::min(first + blockSize, xs.size()); ++i) {
            // Equal values still ascend. A NaN compares as false and clears the flag for good,
            // which keeps the binary searches away from it.
            m_isAscending = m_isAscending && xs[i] >= last;
            last = xs[i];
            if (std::isfinite(xs[i]) && std::isfinite(ys[i])) {
                ofBlockX.add(xs[i]);
                ofBlock.add(ys[i]);
            } else {
                hasGaps = true;
            }
        }
        m_hasGaps = m_hasGaps || hasGaps;
        m_x.add(ofBlockX);
        m_y.add(ofBlock);
        m_blocks.push_back({ofBlock.min, ofBlock.max, ofBlockX.min, ofBlockX.max, hasGaps});
    }
}

std::pair<double, double> SeriesPoints::lowestAndHighest(size_t first, size_t end) const
{
    const NumberList<double> &ys = *m_ys;
    double low = ys[first], high = low;
    while (first < end) {
        // Blocks that lie wholly within are answered from their summary, the ragged ends point by
        // point: from the middle of block 2 to the middle of block 5, the values of blocks 3 and 4
        // aren't read.
        if (first % blockSize == 0 && first + blockSize <= end) {
            low = std::min(low, m_blocks[first / blockSize].low);
            high = std::max(high, m_blocks[first / blockSize].high);
            first += blockSize;
        } else {
            low = std::min(low, ys[first]);
            high = std::max(high, ys[first]);
            ++first;
        }
    }
    return {low, high};
}

std::pair<size_t, size_t> SeriesPoints::shownPoints(const Ground &ground) const
{
    const NumberList<double> &x = *m_xs;
    if (!m_isAscending)
        return {0, x.size()};
    // With a neighbour on either side, from which the line comes in.
    const QCPRange range = ground.x.range();
    // For x of 0 to 5 in steps of one and a range of 1.5 to 3.5, the searches find the indexes 2
    // and 4, and the result is 1 to 5, the end excluded.
    const auto first = std::ranges::lower_bound(x, range.lower),
               last = std::ranges::upper_bound(x, range.upper);
    return {size_t(std::max<ptrdiff_t>(first - x.begin() - 1, 0)),
            std::min(size_t(last - x.begin()) + 1, x.size())};
}

void SeriesPoints::addLines(std::vector<QPolygonF> &lines, const Ground &ground) const
{
    const NumberList<double> &xs = *m_xs, &ys = *m_ys;
    const Scale toX(ground.x), toY(ground.y);
    const auto [first, last] = shownPoints(ground);
    const double left = ground.clip.left(), right = ground.clip.right() + 1;
    const auto sideOf = [&](double x) { return x < left ? -1 : x > right ? 1 : 0; };
    LineOfCycles line(lines, ground.clip);
    for (size_t i = first; i < last;) {
        Column column;
        int place = 0, lastSide = 0;
        const auto add = [&](QPointF point, int side) {
            // Points outside get a place that no pixel has, so they don't share a column with
            // points inside, and a huge coordinate isn't converted to int.
            const int placeOfPoint = side == 0 ? int(point.x()) : side * std::numeric_limits<int>::max();
            if (placeOfPoint != place)
                column.moveTo(line);
            place = placeOfPoint;
            column.add(point);
        };
        std::optional<QPointF> waiting; // outside, and drawn only when the line comes in from there
        for (; i < last; ++i) {
            // After a point outside, a block wholly on the same side is skipped up to its last
            // point, from where the line may come in. A gap must still break the line, so a block
            // with one is read.
            if (lastSide != 0 && i % blockSize == 0 && i + blockSize <= last) {
                const Block &block = m_blocks[i / blockSize];
                if (!block.hasGaps && sideOf(toX(block.left)) == lastSide
                    && sideOf(toX(block.right)) == lastSide)
                    i += blockSize - 1;
            }
            const QPointF point(toX(xs[i]), toY(ys[i]));
            if (!std::isfinite(point.x()) || !std::isfinite(point.y()))
                break;
            const int side = sideOf(point.x());
            // Sides -1, -1, -1, 0 draw the first, third and fourth point: the line may have left
            // towards the first, and it comes in from the third. A run that doesn't come back
            // draws just its first.
            if (side != 0 && side == lastSide) {
                waiting = point;
            } else {
                if (waiting)
                    add(*std::exchange(waiting, std::nullopt), lastSide);
                add(point, side);
            }
            lastSide = side;
        }
        column.moveTo(line);
        line.end();
        while (i < last && !(std::isfinite(toX(xs[i])) && std::isfinite(toY(ys[i]))))
            ++i;
    }
}

bool SeriesPoints::isOneLine(const Ground &ground) const
{
    // On a logarithmic axis a value of zero or less would be a gap, so the smallest must be above
    // zero.
    return m_isAscending && !m_hasGaps && (ground.x.scaleType() == QCPAxis::stLinear || m_x.min > 0)
           && (ground.y.scaleType() == QCPAxis::stLinear || m_y.min > 0);
}

// Along X and without gaps, the millions in a column need nothing but a look for the lowest and the highest.
void SeriesPoints::addOneLine(std::vector<QPolygonF> &lines, const Ground &ground) const
{
    const NumberList<double> &xs = *m_xs, &ys = *m_ys;
    const Scale toX(ground.x), toY(ground.y);
    const auto [first, last] = shownPoints(ground);
    QPolygonF line;
    for (size_t i = first; i < last;) {
        const double x = toX(xs[i]);
        const auto begin = xs.begin() + ptrdiff_t(i);
        // Finds the first point of the next column: from pixel 12.3, the first at or beyond 13.
        // Starting at begin + 1 makes each round advance by at least one point, whatever the
        // rounding.
        const auto next =
            std::lower_bound(begin + 1, xs.begin() + ptrdiff_t(last), toX.valueAt(std::floor(x) + 1));
        const size_t end = size_t(next - xs.begin());
        const auto [low, high] = lowestAndHighest(i, end);
        // Top and bottom take the x of the first point, as lowestAndHighest() doesn't tell where
        // the extremes lie; within a column that is less than a pixel off.
        Column{.first = {x, toY(ys[i])},
               .top = {x, toY(high)},
               .bottom = {x, toY(low)},
               .last = {toX(xs[end - 1]), toY(ys[end - 1])},
               .count = end - i}
            .moveTo(line);
        i = end;
    }
    appendClipped(lines, std::move(line), ground.clip);
}

QPolygonF SeriesPoints::marks(const Ground &ground) const
{
    const Scale toX(ground.x), toY(ground.y);
    const auto [first, last] = shownPoints(ground);
    const QRect clip = ground.clip;
    // The last digit of a value doesn't take its mark off the edge.
    constexpr double rim = 0.5;
    const QRectF room = QRectF(clip).adjusted(-rim, -rim, rim, rim);
    QPolygonF marks;
    // Marks that lie a pixel apart look like one.
    constexpr int cell = 2;
    const size_t columns = size_t(clip.width() / cell + 1);
    std::vector<bool> isTaken(columns * size_t(clip.height() / cell + 1));
    for (size_t i = first; i < last; ++i) {
        const QPointF point(toX((*m_xs)[i]), toY((*m_ys)[i]));
        const bool isGap = std::isnan(point.x()) || std::isnan(point.y()); // a rectangle seems to contain it
        if (isGap || !room.contains(point))
            continue;
        // The rim lets in points half a pixel before the left or top edge, which max() brings back
        // to cell 0. At the far edge of 800 pixels, a point falls into cell 400, the last of 401.
        const size_t column = size_t(std::max(point.x() - clip.left(), 0.0)) / cell,
                     row = size_t(std::max(point.y() - clip.top(), 0.0)) / cell;
        if (isTaken[row * columns + column])
            continue;
        isTaken[row * columns + column] = true;
        marks << point;
    }
    return marks;
}

std::vector<QPolygonF> SeriesPoints::lines(const Ground &ground) const
{
    std::vector<QPolygonF> lines;
    isOneLine(ground) ? addOneLine(lines, ground) : addLines(lines, ground);
    return lines;
}

std::optional<size_t> SeriesPoints::nearest(QPointF position, const Ground &ground) const
{
    const Scale toX(ground.x), toY(ground.y);
    const auto [first, last] = shownPoints(ground);
    std::optional<size_t> nearest;
    double least = std::numeric_limits<double>::infinity();
    for (size_t i = first; i < last; ++i) {
        const double dx = toX((*m_xs)[i]) - position.x(), dy = toY((*m_ys)[i]) - position.y();
        // Distances are in pixels, so what looks nearest wins. A gap gives NaN or infinity, for
        // which the comparison fails, and of equals the first stays.
        if (const double square = dx * dx + dy * dy; square < least) {
            least = square;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace datamgmt
