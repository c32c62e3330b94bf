/*
 * Cuts a line of points at the edges of a box and starts a new part wherever it has been outside.
 * partsWithin goes through the segments in order, and cutTo gives the piece of each that lies
 * inside.
 */
#include "datamgmt/reports/graph/clipping.h"

#include <QLineF>

#include <algorithm>
#include <optional>

namespace datamgmt {
namespace {

std::optional<QLineF> cutTo(const QRectF &box, const QLineF &line)
{
    double from = 0, to = 1; // of the way
    const auto cut = [&](double start, double way, double low, double high) {
        if (way == 0)
            return start >= low && start <= high;
        // From -5 with a way of 20, limits of 0 and 10 give 0.25 and 0.75.
        const auto [enters, leaves] = std::minmax({(low - start) / way, (high - start) / way});
        from = std::max(from, enters);
        to = std::min(to, leaves);
        return from <= to;
    };
    if (!cut(line.x1(), line.dx(), box.left(), box.right())
        || !cut(line.y1(), line.dy(), box.top(), box.bottom()))
        return {};
    // Uncut ends are handed back unchanged, because partsWithin compares the piece's end with the
    // original point.
    return QLineF(from > 0 ? line.pointAt(from) : line.p1(), to < 1 ? line.pointAt(to) : line.p2());
}

} // namespace

std::vector<std::vector<QPointF>> partsWithin(const QRectF &box, const std::vector<QPointF> &line)
{
    std::vector<std::vector<QPointF>> parts;
    bool goesOn = false;
    for (size_t i = 1; i < line.size(); ++i) {
        const std::optional<QLineF> piece = cutTo(box, {line[i - 1], line[i]});
        if (!piece) {
            goesOn = false;
            continue;
        }
        if (!goesOn)
            parts.push_back({piece->p1()});
        parts.back().push_back(piece->p2());
        goesOn = piece->p2() == line[i];
    }
    return parts;
}

} // namespace datamgmt
