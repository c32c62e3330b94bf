#include "engine/start/request/startmessage.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/download.h"

#include <QScopedValueRollback>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

constexpr int maxChannelsPerCall = 16;

struct State {
    bool busy = false; // the front end's events are handled during the waits
};

constinit UnitOf<State> state;

// The front end calls from its main timer, which doesn't tick again before the call returns.
void waitAndPoll(double seconds)
{
    link::WaitPolling(seconds);
    base::frontEnd().DoEventsVB();
}

// An available channel that kept its user would be refused as being in use from then on.
void release(int channel)
{
    VBPositionData &position = shared().positions[channel];
    if (position.Stat != ChannelState::Selected)
        position.ID = position.HdrPtr = 0;
    link::publishState(channel, ChannelState::Available);
}

void abandonStart(int failedChannel)
{
    *shared().startPending = 0;
    release(failedChannel);
    ArchiveChannelFiles(failedChannel);
    DeleteActiveProcedureCopies(failedChannel);
    for (int channel = failedChannel + 1; channel < base::channelCount(); ++channel) {
        if (link::isOneOf(shared().positions[channel].Stat, ChannelState::Selected, ChannelState::Start)) {
            DeleteActiveProcedureCopies(channel);
            release(channel);
        }
    }
}

// State Starting is not stored before the board is loaded: after a crash it would start a half-loaded
// channel.
bool load(int channel)
{
    return base::guarded(Place::NewSentStartMsg, false, [&] {
        if (!link::FindOtherActiveChannel(channel))
            return false;
        shared().positions[channel].Stat = ChannelState::Starting;
        ChStopDLL(channel, 0, wordTrue);
        return DownloadChannelProcedure(channel);
    });
}

// The number of channels that were loaded.
int loadWaitingChannels()
{
    int loaded = 0;
    for (int channel = 0; channel < base::channelCount() && loaded < maxChannelsPerCall; ++channel) {
        if (shared().positions[channel].Stat != ChannelState::Start
            || neighbours::dialogs().ChanShown(channel))
            continue;
        if (!load(channel)) {
            abandonStart(channel);
            break;
        }
        ++loaded;
        link::publish(channel);
        waitAndPoll(0.01);
    }
    return loaded;
}

void startLoadedChannels()
{
    constexpr int started = 1;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        VBPositionData &position = shared().positions[channel];
        if (position.Stat != ChannelState::Starting
            || link::modeOf(shared().status[channel]) == link::Mode::EndOfProcedure)
            continue;
        // Without an answer the channel may run or not. It stays Starting until its board tells, and the next
        // call tries again.
        if (neighbours::devices().DelayResume(channel) || link::startChannel(channel))
            reportChannelEvent(channel, {.SysEventType = EventType::Operation, .SysEventID = started});
        position.smtbat = 0;
        link::publish(channel);
        waitAndPoll(0.05);
    }
}

} // namespace

Unit &startMessageUnit()
{
    return state;
}

extern "C" void NewSentStartMsg()
{
    base::guarded(Place::NewSentStartMsg, [] {
        if (state->busy)
            return;
        const QScopedValueRollback busy(state->busy, true);
        const int loaded = loadWaitingChannels();
        // Before the wait: a start that is confirmed during it must not be forgotten.
        if (loaded == 0)
            *shared().startPending = 0;
        waitAndPoll(0.1);
        startLoadedChannels();
    });
}

} // namespace engine::start
