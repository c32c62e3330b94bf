/*
 * Smooths a channel's current with a mean kept between calls, which begins anew when the step or
 * cycle changes or the channel starts or stops running.
 */
#include "engine/link/polling/currentfilter.h"

#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"

#include <cmath>
#include <map>

namespace engine::link {
namespace {

constexpr qint64 settlingTicks = 10;
constexpr double inertia = 16;
constexpr quint8 unchangedStatus = 2;

struct Filter {
    qint64 resetTime = 0;
    double mean = 0;
};

constinit UnitOf<std::map<int, Filter>> filters; // by channel

} // namespace

Unit &currentFilterUnit()
{
    return filters;
}

bool filterCurrent(int channel, records::VBchInfoType &reading)
{
    const records::VBchInfoType &shown = base::shared().status[channel];
    const auto [place, isFirst] = filters->try_emplace(channel);
    Filter &filter = place->second;
    const bool stopsOrGoesOn = runs(modeOf(shown)) != runs(modeOf(reading));
    if (isFirst || stopsOrGoesOn || shown.Step != reading.Step || shown.cycle != reading.cycle)
        filter = {reading.test_time, double(reading.current)};
    // Until more than ten ticks have passed since the restart, the mean simply follows the
    // reading.
    if (reading.test_time - settlingTicks <= filter.resetTime)
        filter.mean = reading.current;

    const bool isNews = reading.test_time != shown.test_time || shown.status != unchangedStatus;
    // One sixteenth of the difference is taken over: a mean of 1000 and a reading of 1160 give
    // 1010. Skipping repeats keeps them from weighing twice.
    if (isNews)
        filter.mean += (reading.current - filter.mean) / inertia;
    reading.current = quint16(std::lrint(filter.mean));
    return isNews;
}

void forgetMeanCurrent(int channel)
{
    filters->erase(channel);
}

} // namespace engine::link
