#include "datamgmt/core/content/shownpart.h"

namespace datamgmt {

ShownRange neededPart(const TAxisSettings &X, const ShownRanges &shown)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const double width = shown.X.max - shown.X.min;
    const bool isEmpty = !(width > 0);
    return {.min = isEmpty || (X.MinAuto && !shown.isZoomed) ? -infinity : shown.X.min - width,
            .max = isEmpty || (X.MaxAuto && !shown.isZoomed) ? infinity : shown.X.max + width};
}

void keepPart(ShownRange part, Values &x, Values &y, RecordNumbers &records)
{
    const auto crosses = [&](size_t i, size_t j) {
        return std::max(x[i], x[j]) >= part.min && std::min(x[i], x[j]) <= part.max;
    };
    size_t kept = 0;
    bool isEnd = false; // of the line from the point before
    for (size_t i = 0; i < x.size(); ++i) {
        const bool isStart = crosses(i, std::min(i + 1, x.size() - 1));
        if (isStart || isEnd) {
            x[kept] = x[i];
            y[kept] = y[i];
            records[kept] = records[i];
            ++kept;
        }
        isEnd = isStart;
    }
    x.resize(kept);
    y.resize(kept);
    records.resize(kept);
}

} // namespace datamgmt
