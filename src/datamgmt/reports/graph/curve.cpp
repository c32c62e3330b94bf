/*
 * Thins a curve while it is being filled, so that its memory stays bounded. CurvePoints keeps the
 * points as they come until there are 16384; then it picks a column width along X, has thinned()
 * reduce the list, and from there on condenses new points as they arrive, four to a column. Order
 * of arrival is kept throughout, so a curve that runs back in X opens new columns.
 */
#include "datamgmt/reports/graph/curve.h"

#include <algorithm>
#include <cmath>

namespace datamgmt {

// Needs a width above zero. The four iterators stand in list order, so unique() drops those that
// name the same point: a column with one point yields one.
std::vector<QPointF> thinned(const std::vector<QPointF> &points, double width)
{
    std::vector<QPointF> kept;
    const auto columnOf = [width](const QPointF &point) { return std::floor(point.x() / width); };
    for (auto first = points.begin(); first != points.end();) {
        const double column = columnOf(*first);
        const auto end =
            std::find_if(first, points.end(), [&](const QPointF &p) { return columnOf(p) != column; });
        const auto byHeight = [](const QPointF &a, const QPointF &b) { return a.y() < b.y(); };
        auto [lowest, highest] = std::minmax_element(first, end, byHeight);
        std::array kinds{first, std::min(lowest, highest), std::max(lowest, highest), end - 1};
        const auto last = std::unique(kinds.begin(), kinds.end());
        for (auto place = kinds.begin(); place != last; ++place) {
            if (kept.empty() || kept.back() != **place)
                kept.push_back(**place);
        }
        first = end;
    }
    return kept;
}

void CurvePoints::add(double x, double y)
{
    if (!std::isfinite(x) || !std::isfinite(y))
        return;
    // One QPointF for all of this would go over the stack, and take twice as long.
    if (x >= m_column.left && x < m_column.right) {
        // The column's four points end the list: its first at size - 4, the two extremes, then the
        // last. For heights 5, 7, 3 they become 5, 7, 3, 3: the 7 moves forward when the 3 takes
        // its place as the later extreme.
        QPointF *const extremes = m_points.data() + m_points.size() - 3;
        const bool isLowest = y < m_column.lowest;
        if (isLowest || y > m_column.highest) {
            if (m_column.endsLow != isLowest)
                extremes[0] = extremes[1];
            extremes[1] = {x, y};
            m_column.endsLow = isLowest;
            (isLowest ? m_column.lowest : m_column.highest) = y;
        }
        extremes[2] = {x, y};
        return;
    }
    if (m_width > 0)
        openColumn({x, y});
    else
        m_points.emplace_back(x, y);
    if (m_points.size() < mostPoints)
        return;
    const auto [left, right] = std::ranges::minmax(m_points, {}, &QPointF::x);
    constexpr double columns = 4096;
    // X from 0 to 40.96 gives a width of 0.01. Doubling it later joins whole neighbouring columns,
    // so their extremes survive.
    m_width = std::max(m_width, (right.x() - left.x()) / columns);
    if (m_width == 0) // all on one spot of X
        m_width = 1;
    // Curves that run back and forth fill the same columns again and again.
    for (m_points = thinned(m_points, m_width); m_points.size() > mostPoints / 2;
         m_points = thinned(m_points, m_width))
        m_width *= 2;
    // The empty range from 0 to 0 holds no X, so the next point opens four places of its own and
    // doesn't overwrite points that thinning has merged.
    m_column = {};
}

void CurvePoints::openColumn(QPointF point)
{
    const double left = std::floor(point.x() / m_width) * m_width;
    m_column = {left, left + m_width, point.y(), point.y()};
    m_points.insert(m_points.end(), 4, point);
}

} // namespace datamgmt
