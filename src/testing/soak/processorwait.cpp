/*
 * Turns the kernel's growing count of nanoseconds that a thread has waited for a processor into
 * periods on the clock of now(). take() reads the count anew and lays the growth since the last
 * call right before the present moment. shareIn() measures how much of a period such waits cover,
 * and needs the sorted, disjoint list that merged() makes.
 */
#include "testing/soak/processorwait.h"

#include <algorithm>

namespace soak {

ProcessorWait::ProcessorWait(const QString &thread) : m_file("/proc/" + thread + "/schedstat")
{
    m_file.open(QFile::ReadOnly | QFile::Unbuffered);
    m_last = total().value_or(0);
}

std::optional<Period> ProcessorWait::take()
{
    constexpr double shortestNoted = 0.001;
    const double moment = now();
    const qint64 before = m_last;
    // A failed reading repeats the old total, so it counts as no wait.
    m_last = total().value_or(before);
    const double waited = double(m_last - before) / 1e9;
    return waited < shortestNoted ? std::nullopt : std::optional(Period{moment - waited, moment});
}

std::optional<qint64> ProcessorWait::total()
{
    constexpr int longestLine = 64;
    if (!m_file.seek(0))
        return std::nullopt;
    const QByteArrayList fields = m_file.read(longestLine).split(' '); // time run, time waited, turns
    return fields.size() > 1 ? std::optional(fields[1].toLongLong()) : std::nullopt;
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
    // Disjoint periods sorted by start are sorted by end too, so a search by end works.
    for (auto each = std::ranges::lower_bound(periods, period.from, {}, &Period::to);
         each != periods.end() && each->from < period.to; ++each)
        share += std::min(each->to, period.to) - std::max(each->from, period.from);
    return share;
}

} // namespace soak
