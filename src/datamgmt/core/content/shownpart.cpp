/*
 * Cuts series down to the part of X that a chart needs. neededPart turns the shown range into that
 * part, and the keepPart functions then drop the points outside it, but keep both ends of a line
 * that crosses it, so lines still run to the edge. One of them works in place on three plain
 * lists; the other goes through KeptPoints, which decides once which points stay and applies this
 * to X, Y, records and potentials alike.
 */
#include "datamgmt/core/content/shownpart.h"

namespace datamgmt {
namespace {

// Which points lie in the part or end a line that crosses it.
class KeptPoints
{
public:
    KeptPoints(ShownRange part, const NumberList<double> &x)
    {
        // Sorted X needs one run of points. Of 0, 1, 2, 3, 4 the part 1.5 to 2.5 has just the 2;
        // one more on either side gives m_first 1 and m_count 3.
        if (std::ranges::is_sorted(x)) {
            const auto first = std::ranges::lower_bound(x, part.min),
                       last = std::ranges::upper_bound(x, part.max);
            // Signed until after the max: a part that begins before the first point gives -1,
            // which would be a huge size_t.
            m_first = size_t(std::max<ptrdiff_t>(first - x.begin() - 1, 0));
            m_count = std::min(size_t(last - x.begin()) + 1, x.size()) - m_first;
            return;
        }
        m_isInOnePiece = false;
        bool isEnd = false; // of the line from the point before
        for (size_t i = 0; i < x.size(); ++i) {
            // The last point has no next one and is paired with itself.
            const auto [low, high] = std::minmax(x[i], x[std::min(i + 1, x.size() - 1)]);
            const bool isStart = high >= part.min && low <= part.max;
            // With X 5, 0, 1 and the part 3 to 4, the 5 starts a crossing line and the 0 ends it;
            // the 1 does neither and goes.
            if (isStart || isEnd)
                m_indexes.push_back(quint32(i));
            isEnd = isStart;
        }
    }

    template<typename T>
    NumbersPtr<T> of(const NumbersPtr<T> &numbers) const
    {
        if (!numbers)
            return {};
        if (m_isInOnePiece)
            return numbers.part(m_first, m_count);
        auto kept = std::make_shared<std::vector<T>>(m_indexes.size());
        std::ranges::transform(m_indexes, kept->begin(), [&](quint32 index) { return (*numbers)[index]; });
        return kept;
    }

private:
    bool m_isInOnePiece = true;
    size_t m_first = 0, m_count = 0;
    std::vector<quint32> m_indexes;
};

} // namespace

ShownRange neededPart(const TAxisSettings &X, const ShownRanges &shown, double widthsBeyond)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const double width = shown.X.max - shown.X.min;
    // Written with a negation so that a width that is no number counts as empty too.
    const bool isEmpty = !(width > 0);
    const double beyond = widthsBeyond * width;
    // A zoom outweighs automatic limits. Shown 10 to 20 with one width beyond gives 0 to 30.
    return {.min = isEmpty || (X.MinAuto && !shown.isZoomed) ? -infinity : shown.X.min - beyond,
            .max = isEmpty || (X.MaxAuto && !shown.isZoomed) ? infinity : shown.X.max + beyond};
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
            // kept is at most i, and crosses looks at i and the point after it, so nothing is
            // overwritten before it was read.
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

void keepPart(ShownRange part, std::vector<Series> &series)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // Without limits the series keep the very numbers they have, which saves the chart a new look
    // at them.
    if (part == ShownRange{-infinity, infinity})
        return;
    struct CommonX {
        ValuesPtr x, keptX;
        RecordNumbersPtr records, keptRecords;
        KeptPoints kept;
    };
    std::vector<CommonX> known;
    for (Series &each : series) {
        // Series with the same X and records get the same cut ones, and X is searched once for
        // them all.
        auto common = std::ranges::find_if(
            known, [&](const CommonX &other) { return other.x == each.x && other.records == each.records; });
        if (common == known.end()) {
            const KeptPoints kept(part, *each.x);
            common =
                known.insert(common, {each.x, kept.of(each.x), each.records, kept.of(each.records), kept});
        }
        each.x = common->keptX;
        each.records = common->keptRecords;
        each.y = common->kept.of(each.y);
        each.potentials = common->kept.of(each.potentials);
    }
}

} // namespace datamgmt
