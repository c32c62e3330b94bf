/*
 * Runs a decoder over damaged copies of some bytes until the time is up or a check fails. Each
 * round seeds its own generator with its number, so that number alone repeats a failure. A round
 * makes up to eight hits, each on the result of the one before.
 */
#include "testing/mutation.h"

#include "platform/bytes.h"

#include <QDeadlineTimer>

#include <gtest/gtest.h>

#include <random>

namespace test {
namespace {

// Needs at least one byte, as below() divides by its limit.
void damage(QByteArray &bytes, std::mt19937 &random)
{
    const auto below = [&](qsizetype limit) { return qsizetype(random() % quint64(limit)); };
    // Formats keep their pointers and counts at the front, so half of the hits go there.
    const qsizetype at = below(below(2) ? bytes.size() : std::min<qsizetype>(bytes.size(), 1100));
    const auto overwrite = [&](qint64 value) {
        // One, two, four or eight bytes, cut at the end: three bytes before it, a width of eight
        // becomes three.
        const qsizetype width = std::min(qsizetype(1) << below(4), bytes.size() - at);
        bytes.replace(at, width, platform::bytesOf(value).first(width));
    };
    constexpr std::array<qint64, 8> extremes{0, 1, -1, 0x7F, 0x7FFF, INT32_MAX, INT32_MIN, INT64_MAX};

    switch (below(12)) {
    case 0:
        bytes.truncate(below(bytes.size()));
        break;
    case 1:
        bytes.remove(at, 1 + below(300));
        break;
    case 2:
        bytes.insert(at, bytes.mid(below(bytes.size()), 1 + below(300)));
        break;
    case 3:
    case 4:
        // A number below the size can pass a decoder's check against the length and still lead to
        // the wrong place.
        overwrite(below(bytes.size()));
        break;
    case 5:
    case 6:
    case 7:
        overwrite(extremes[below(extremes.size())]);
        break;
    default:
        bytes[at] = char(random());
    }
}

} // namespace

void forEachMutation(const QByteArray &original, const std::function<void(const QByteArray &)> &decode)
{
    const int time = qEnvironmentVariableIntValue("TREVIK_MUTATION_MS");
    const QDeadlineTimer deadline(time > 0 ? time : 300);
    int round = qEnvironmentVariableIntValue("TREVIK_MUTATION_SEED");
    // The deadline is asked after the round, so `decode` runs at least once.
    do {
        SCOPED_TRACE("TREVIK_MUTATION_SEED=" + std::to_string(round));
        std::mt19937 random(round++);
        QByteArray bytes = original;
        for (auto hits = 1 + random() % 8; hits > 0 && !bytes.isEmpty(); --hits)
            damage(bytes, random);
        decode(bytes);
    } while (!deadline.hasExpired() && !testing::Test::HasFailure());
}

} // namespace test
