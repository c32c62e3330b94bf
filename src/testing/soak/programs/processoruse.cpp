/*
 * Turns the kernel's two growing counts for a thread, time run and time waited for a processor,
 * into periods that end at the moment of asking. take() keeps the counts of the last call and
 * reports the difference. merged() makes a sorted, disjoint list of such periods, which shareIn()
 * needs for its search.
 */
#include "testing/soak/programs/processoruse.h"

#include <algorithm>

namespace soak {

ProcessorUse::ProcessorUse(const QString &thread) : m_file("/proc/" + thread + "/schedstat")
{
    m_file.open(QFile::ReadOnly | QFile::Unbuffered);
    m_last = read();
}

ProcessorUse::Times ProcessorUse::take()
{
    // read() runs before m_last is replaced, so a failed reading returns the old totals and both
    // periods are empty.
    const Totals before = std::exchange(m_last, read());
    const double moment = now();
    const auto since = [&](qint64 total, qint64 earlier) {
        // A growth of 3,000,000 ns seen at 10 s gives 9.997 to 10.
        return Period{moment - double(total - earlier) / 1e9, moment};
    };
    return {since(m_last.worked, before.worked), since(m_last.waited, before.waited)};
}

// Once the thread has ended, the last ones stand.
ProcessorUse::Totals ProcessorUse::read()
{
    constexpr int longestLine = 64;
    const QByteArrayList fields =
        m_file.isOpen() && m_file.seek(0) ? m_file.read(longestLine).split(' ') : QByteArrayList();
    return fields.size() < 2 ? m_last : Totals{fields[0].toLongLong(), fields[1].toLongLong()};
}

std::vector<Period> merged(std::vector<Period> periods)
{
    std::ranges::sort(periods, {}, &Period::from);
    std::vector<Period> result;
    for (const Period &each : periods) {
        if (!result.empty() && each.from <= result.back().to)
            result.back().to = std::max(result.back().to, each.to);
        else
            result.push_back(each);
    }
    return result;
}

double shareIn(const std::vector<Period> &periods, const Period &period)
{
    double share = 0;
    // Starts at the first period that ends at or after the start of the given one. Of 1–3 and 5–8,
    // the period 2–6 gets 1 + 1 = 2.
    for (auto each = std::ranges::lower_bound(periods, period.from, {}, &Period::to);
         each != periods.end() && each->from < period.to; ++each)
        share += std::min(each->to, period.to) - std::max(each->from, period.from);
    return share;
}

} // namespace soak
