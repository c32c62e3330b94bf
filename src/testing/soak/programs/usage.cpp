/*
 * Samples what the programs use and works out how that grew within a stretch of time. add()
 * appends in order of time, which lets growthOf() find the samples by binary search. The growth
 * stays infinite if the stretch is shorter than leastWatched or a sample in it shows the program
 * not running.
 */
#include "testing/soak/programs/usage.h"

#include "testing/soak/diary.h"

namespace soak {
namespace {

constexpr double leastWatched = 120;

} // namespace

void UsageRecord::add(const Programs &programs)
{
    Sample sample{.at = now(), .usage = {}};
    for (const Program program : allPrograms)
        sample.usage[std::size_t(program)] = programs.usageOf(program);
    m_samples.push_back(sample);
}

Growth UsageRecord::growthOf(Program program, double from, double to) const
{
    constexpr double never = std::numeric_limits<double>::infinity();
    Growth growth{
        .program = Programs::nameOf(program), .processorPercent = never, .memory = never, .openFiles = never};
    const auto sampleAt = [&](double share) {
        const double moment = std::lerp(from, to, share);
        // The search stops short of the last sample, so a later moment yields that one, and the
        // result can be read and stepped past. There must be at least one sample.
        return std::ranges::lower_bound(m_samples.begin(), m_samples.end() - 1, moment, {}, &Sample::at);
    };
    const auto usageIn = [&](const Sample &sample) -> const Usage & {
        return sample.usage[std::size_t(program)];
    };
    // An infinite `from` ends here, before a sample is looked for.
    if (from > to - leastWatched || std::any_of(sampleAt(0), sampleAt(1) + 1, [&](const Sample &sample) {
            return usageIn(sample).openFiles == 0;
        }))
        return growth;
    // The least, since windows come and go.
    const auto leastOf = [&](double start, double end, auto Usage::*member) {
        const auto value = [&](const Sample &sample) { return usageIn(sample).*member; };
        return value(*std::ranges::min_element(sampleAt(start), sampleAt(end) + 1, {}, value));
    };
    const auto first = sampleAt(0), last = sampleAt(1);
    growth.processorPercent =
        100 * (usageIn(*last).processorSeconds - usageIn(*first).processorSeconds) / (last->at - first->at);
    growth.memoryMB = leastOf(0.5, 1, &Usage::memoryMB);
    // Least of the second half against least of the first: 100 MB and then 105 MB are 5 percent.
    growth.memory = 100 * (growth.memoryMB / leastOf(0, 0.5, &Usage::memoryMB) - 1);
    growth.openFiles = leastOf(0.5, 1, &Usage::openFiles) - leastOf(0, 0.5, &Usage::openFiles);
    return growth;
}

} // namespace soak
