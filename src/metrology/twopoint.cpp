#include "metrology/twopoint.h"

#include <algorithm>
#include <cmath>

namespace metrology {
namespace {

std::optional<Line> fit(const CalPoints &points, const auto &pointOf)
{
    return lineThrough(pointOf(points[0]), pointOf(points[1]));
}

std::optional<Line> wordFit(const CalPoints &points, double zero, double span)
{
    const auto pointOf = [&](const CalPoint &point) {
        return Point{double(point.RawVal), (point.InputVal - zero) / span * fullWord};
    };
    return lineThroughReadings(pointOf(points[0]), pointOf(points[1]));
}

} // namespace

std::optional<Line> lineThrough(Point low, Point high)
{
    const double slope = (high.y - low.y) / (high.x - low.x);
    const double offset = high.y - high.x * slope;
    return std::isfinite(slope) && std::isfinite(offset) ? std::optional(Line{slope, offset}) : std::nullopt;
}

bool areApart(double lowWord, double highWord)
{
    return std::abs(highWord - lowWord) >= fullWord / 100;
}

std::optional<Line> lineThroughReadings(Point low, Point high)
{
    return areApart(low.x, high.x) ? lineThrough(low, high) : std::nullopt;
}

quint16 wordOfPercent(double percent)
{
    return quint16(std::nearbyint(std::clamp(percent / 100, 0.0, 1.0) * fullWord));
}

std::optional<Line> currentFit(const CalPoints &points, double fullScale)
{
    return wordFit(points, 0, fullScale);
}

std::optional<Line> voltageFit(const CalPoints &points, double minV, double maxV)
{
    return wordFit(points, minV, maxV - minV);
}

std::optional<Line> regulatedOutputFit(const CalPoints &points)
{
    return fit(points, [](const CalPoint &point) {
        return Point{double(point.SetVal), double(point.IoutVal)};
    });
}

std::optional<Line> constantOutputFit(const CalPoints &points, Line current)
{
    return fit(points, [&](const CalPoint &point) {
        return Point{current.at(point.RawVal), double(point.SetVal)};
    });
}

std::optional<Line> vsenseFit(Point low, Point high)
{
    constexpr double unity = 32768;
    const std::optional<Line> sensed = lineThroughReadings(low, high);
    if (!sensed || sensed->slope == 0)
        return std::nullopt;
    return Line{sensed->slope * unity, low.y / sensed->slope - low.x};
}

} // namespace metrology
