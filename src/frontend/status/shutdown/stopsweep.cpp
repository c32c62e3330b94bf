#include "frontend/status/shutdown/stopsweep.h"

#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/oneof.h"
#include "records/channel.h"
#include "records/holdstest.h"

#include <numeric>

namespace frontend {
namespace {

using platform::isOneOf;
using records::VBPositionData;
using enum records::ChannelState;

constexpr int sweepPlace = 700;

// Behind the others come cells at an analyzer, since who has stopped one lets events run, and last those of
// dead boards.
std::vector<int> inOrderOfStops()
{
    std::vector<int> channels(channelCount());
    std::iota(channels.begin(), channels.end(), 0);
    std::ranges::stable_sort(channels, {}, [](int channel) {
        return dll::BoardStatusFailed(state().extParams[channel].BrdNr) ? 2 : int(stateOf(channel) == EDA);
    });
    return channels;
}

void stopAhead(std::vector<int> channels, const SweepRule &rule)
{
    std::erase_if(channels, [&](int channel) { return !rule.stops(state().positions[channel]); });
    dll::StopAhead(channels.data(), qint32(channels.size()));
}

} // namespace

const SweepRule emergencyRule = {
    .stops = [](const VBPositionData &) { return true; },
    .shutsDown = [](ChannelState state) { return isOneOf(state, Active, Suspended, Problem, Waiting); }};

// A channel that is Starting may run already, and the test of a lost board would go on in the next run of the
// program.
const SweepRule shutdownRule = {
    .stops =
        [](const VBPositionData &position) {
            return isOneOf(position.Stat, Active, EDA, Waiting, Starting, SMBRefresh, RemoteMaintenance)
                   || (position.Stat == NoController && holdsTest(position));
        },
    .shutsDown = [](ChannelState state) { return isOneOf(state, Active, EDA, Waiting); }};

// The next run of the program would start the ones, and a partner program may have driven the others again.
const SweepRule lastRule = {
    .stops = [](const VBPositionData &position) { return isOneOf(position.Stat, Start, RemoteMaintenance); },
    .shutsDown = [](ChannelState) { return false; }};

bool stopByRule(int channel, const SweepRule &rule)
{
    const ChannelState found = stateOf(channel);
    if (!rule.stops(state().positions[channel]))
        return false;
    if (rule.shutsDown(found))
        changeState(channel, ShutDown);
    stopChannel(channel, found);
    return true;
}

void stopSweep(const SweepRule &rule, const std::function<void(int, ChannelState)> &stopped)
{
    const std::vector<int> channels = inOrderOfStops();
    stopAhead(channels, rule);
    for (const int channel : channels) {
        guarded(sweepPlace, [&] {
            const ChannelState found = stateOf(channel);
            const bool wasStopped = stopByRule(channel, rule);
            reportSuspended(channel);
            if (wasStopped && stopped)
                stopped(channel, found);
        });
    }
}

void stopBeforeAnyEvent()
{
    dll::HoldStarts(records::wordTrue);
    const std::vector<int> channels = inOrderOfStops();
    stopAhead(channels, shutdownRule);
    for (const int channel : channels)
        guarded(sweepPlace, [&] { stopByRule(channel, shutdownRule); });
}

} // namespace frontend
