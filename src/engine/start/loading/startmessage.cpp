#include "engine/start/loading/startmessage.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/reset.h"
#include "engine/start/channel/stopreasons.h"
#include "engine/start/channel/underway.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/storedprocedure.h"
#include "engine/start/loading/download.h"
#include "engine/start/preparation/voltagedivider.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"

#include <QScopedValueRollback>

#include <set>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

constexpr int maxChannelsPerCall = 16;

struct State {
    bool busy = false;    // the front end's events are handled during the waits
    std::set<int> paused; // loaded channels whose start is to take them out of a pause step
};

constinit UnitOf<State> state;

// The front end calls from its main timer, which doesn't tick again before the call returns.
void waitAndPoll(double seconds)
{
    link::WaitPolling(seconds);
    base::frontEnd().DoEventsVB();
}

bool isWaiting(int channel)
{
    return shared().positions[channel].Stat == ChannelState::Start
           && !neighbours::dialogs().ChanShown(channel);
}

bool continuesRunningTest(int channel)
{
    return startFlagOf(shared().positions[channel]) == StartFlag::Restart
           || pendingStart(channel).kind == StartKind::NextInRegime;
}

// An available channel that kept its user, its chamber or its place in a regime could not be started again.
void giveUp(int channel)
{
    if (continuesRunningTest(channel))
        ChTerminateDLL(channel, wordTrue, 0);
    neighbours::devices().ReleaseEVChamber(channel);
    putTestAway(channel);
    base::guarded(Place::NewSentStartMsg, [&] { return RestoreVoltageDivider(channel); });
    link::publishState(channel, ChannelState::Available);
}

// A running test that waits for its next procedure has nothing to do with the start that failed.
void abandonStart(int failedChannel)
{
    giveUp(failedChannel);
    bool someStillWait = false;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const ChannelState now = shared().positions[channel].Stat;
        if (now == ChannelState::Start && continuesRunningTest(channel)) {
            someStillWait = true;
        } else if (now == ChannelState::Start && channel > failedChannel) {
            cancelPreparedStart(channel);
        } else if (now == ChannelState::Selected && channel > failedChannel) {
            link::publishState(channel, ChannelState::Available);
        }
    }
    *shared().startPending = wordBool(someStillWait);
}

// State Starting is not stored before the board is loaded: after a crash it would start a half-loaded
// channel.
bool load(int channel)
{
    return base::guarded(Place::NewSentStartMsg, false, [&] {
        if (!link::FindOtherActiveChannel(channel))
            return false;
        VBPositionData &position = shared().positions[channel];
        const bool leavesPause = pendingStart(channel).kind == StartKind::SuspendModifyResume
                                 && !pendingStart(channel).isJump()
                                 && shared().status[channel].RF2 == StopReason::Paused;
        state->paused.erase(channel);
        position.Stat = ChannelState::Starting;
        ChStopDLL(channel, 0, wordTrue);
        // What the board still holds belongs before the new section of the data file.
        link::fetchDataPoints(channel);
        if (!DownloadChannelProcedure(channel))
            return false;
        if (leavesPause)
            state->paused.insert(channel);
        return true;
    });
}

// A jump comes first and alone: its procedure stands in the place of one that others may need.
std::vector<int> channelsToLoad()
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isWaiting(channel) && pendingStart(channel).isJump())
            return {channel};
        if (isWaiting(channel) && channels.size() < maxChannelsPerCall)
            channels.push_back(channel);
    }
    return channels;
}

void loadWaitingChannels()
{
    const std::vector<int> channels = channelsToLoad();
    // Before any wait: a start that is confirmed during one must not be forgotten.
    if (channels.empty())
        *shared().startPending = 0;
    for (const int channel : channels) {
        // After a reset or a jump in mid-sweep it takes the analyzer a moment to let go.
        if (!isWaiting(channel) || base::arrays().startsAreHeld
            || neighbours::instruments().analyzerHasCell(channel))
            continue;
        if (!load(channel))
            return abandonStart(channel);
        link::publish(channel);
        waitAndPoll(0.01);
    }
}

void startLoadedChannel(int channel)
{
    constexpr int started = 1;
    // Without an answer the channel may run or not. It stays Starting until its board tells, and the next
    // call tries again.
    const bool isDelayed = neighbours::devices().DelayResume(channel);
    const bool runs = !isDelayed && link::startChannel(channel);
    if (isDelayed || runs)
        reportChannelEvent(channel, {.SysEventType = EventType::Operation, .SysEventID = started});
    shared().positions[channel].smtbat = 0;
    link::publish(channel);
    if (runs && state->paused.erase(channel)) {
        link::WaitPolling(0.1);
        ChForceStepDLL(channel);
    }
}

void startLoadedChannels()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].Stat != ChannelState::Starting
            || link::modeOf(shared().status[channel]) == link::Mode::EndOfProcedure)
            continue;
        if (base::arrays().startsAreHeld) {
            *shared().startPending = wordTrue;
            return;
        }
        startLoadedChannel(channel);
        if (!boardsHoldOneStep())
            waitAndPoll(0.05);
    }
}

} // namespace

Unit &startMessageUnit()
{
    return state;
}

void takeUpInterruptedStarts()
{
    // Where a screen comes before each start, a new test may still lack the operator's confirmation.
    const bool startsAtOnce = base::settings().Initialization_Screen == 0;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const ChannelState now = shared().positions[channel].Stat;
        if (now == ChannelState::Starting
            || (now == ChannelState::Start && (startsAtOnce || continuesRunningTest(channel))))
            *shared().startPending = wordTrue;
    }
}

void cancelPreparedStart(int channel)
{
    DeleteActiveProcedureCopies(channel);
    giveUp(channel);
    link::pollDueBoards();
}

extern "C" void NewSentStartMsg()
{
    base::guarded(Place::NewSentStartMsg, [] {
        if (state->busy || base::arrays().startsAreHeld)
            return;
        const QScopedValueRollback busy(state->busy, true);
        const UnderWay underWay;
        loadWaitingChannels();
        waitAndPoll(0.1);
        startLoadedChannels();
    });
}

} // namespace engine::start
