/*
 * Keeps the percentages of each controller board in VerSet.cfg as plain TVerSet structures, one
 * after another in the order of the boards. The order of the fields in TVerSet is therefore the
 * file's format, and the size check below wouldn't notice two of them swapped.
 */
#include "calibration/core/reports/versets.h"

#include "platform/bytes.h"
#include "records/channel.h"

namespace calibration {
namespace {

static_assert(sizeof(TVerSet) == 6 * sizeof(double)); // as the file has them

QString pathOf(const Tester &tester)
{
    return tester.paths().inSystem("VerSet.cfg");
}

// A value that is no number fails both comparisons and so counts as damage.
bool isPlausible(const TVerSet &set)
{
    return std::ranges::all_of(std::array{set.CPre, set.VPre, set.CPost, set.VPost, set.CSkip, set.VSkip},
                               [](double percent) { return percent >= 0 && percent <= 100; });
}

} // namespace

Result<std::vector<TVerSet>> loadVerSets(const Tester &tester)
{
    std::vector<TVerSet> sets(std::size_t(tester.BrdTypes.count()));
    if (platform::isMissing(pathOf(tester)))
        return sets;
    return platform::readFile(pathOf(tester))
        .and_then([&](const QByteArray &content) -> Result<std::vector<TVerSet>> {
            // Only whole sets are read, and no more than there are boards: 100 bytes hold two sets
            // of 48, and the third board keeps its defaults.
            const std::size_t whole = std::min(sets.size(), std::size_t(content.size()) / sizeof(TVerSet));
            for (std::size_t board = 0; board < whole; ++board) {
                sets[board] = platform::valueAt<TVerSet>(content, qsizetype(board * sizeof(TVerSet)));
                if (!isPlausible(sets[board]))
                    return failure(
                        QString("%1 is damaged at board %2. Enter the advanced verify settings again.")
                            .arg(pathOf(tester))
                            .arg(board + 1));
            }
            return sets;
        });
}

Result<void> saveVerSets(const Tester &tester, const std::vector<TVerSet> &sets)
{
    QByteArray content;
    for (const TVerSet &set : sets)
        content.append(platform::bytesOf(set));
    return platform::replaceFile(pathOf(tester), content);
}

} // namespace calibration
