#pragma once

#include <QLineF>
#include <QRectF>

#include <optional>

namespace datamgmt {

// Painters lose their way among coordinates of millions of pixels, as in a deep zoom.
inline QRectF paintableAround(const QRectF &clip)
{
    constexpr double room = 1000;
    return clip.adjusted(-room, -room, room, room);
}

// The part of a line within `bounds`.
inline std::optional<QLineF> clipped(const QLineF &line, const QRectF &bounds)
{
    double from = 0, to = 1;
    const auto cut = [&](double start, double delta, double low, double high) {
        if (delta == 0)
            return start >= low && start <= high;
        const auto [first, second] = std::minmax({(low - start) / delta, (high - start) / delta});
        from = std::max(from, first);
        to = std::min(to, second);
        return from <= to;
    };
    if (!cut(line.x1(), line.dx(), bounds.left(), bounds.right())
        || !cut(line.y1(), line.dy(), bounds.top(), bounds.bottom()))
        return std::nullopt;
    return QLineF(line.pointAt(from), line.pointAt(to));
}

} // namespace datamgmt
