/*
 * Makes the periodic round in which the boards' channels get their supervision pass. ExecuteAll
 * asks the RoundSchedule whether a round is due, then goes through the boards, which
 * superviseBoard breaks down into channels and runPass into single passes. The passes leave their
 * marks in the shared `rounds`: who transferred, who must let others go first, and how long the
 * round merely waited. That time goes back to the schedule at the end, which derives from the load
 * how many rounds to leave out.
 */
#include "engine/exec/supervision/executeall.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/exec/supervision/executechan.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/latetests.h"
#include "formats/config/defaults.h"
#include "platform/texts/numbers.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/system.h"

#include <QScopedValueRollback>

#include <set>

namespace engine::exec {
namespace {

using namespace std::chrono_literals;
using base::shared;
using Time = RoundSchedule::Time;

enum ProfileSlot { RoundSlot = 55, ChannelSlot = 56 };

constexpr quint16 nobodyActed = 10000; // in a board's LastERsetPos
constexpr quint32 msBetweenActions = 10;

struct Rounds {
    RoundSchedule schedule;
    bool isRunning = false; // a command may keep the boards polled while it waits
    int channel = -1;       // whose turn it is
    int firstBoard = 0;
    Time waited{};               // for boards in this round, while the others were polled
    bool hasTransferred = false; // a waveform's beginning or end in this round
    std::set<int> hadTurns;      // the channels that leave the next transfer to others of their board
};

constinit UnitOf<Rounds> rounds;

// Counter ticks are taken as nanoseconds without scaling, so another counter frequency would
// falsify the intervals; the assertion stops the build instead.
Time now()
{
    static_assert(platform::counterFrequency == Time::period::den);
    return Time(platform::counter());
}

Time stepTickInterval()
{
    const int system = base::settings().SystemType;
    return system == 1 || system == 2 ? 2000ms : system == 3 ? 200ms : 40ms;
}

int positionsPerBoard()
{
    return formats::positionsPerBoard(base::settings().SystemType);
}

// The channel at that place of the board. Any channel may have any place, and a place may have none.
int channelAt(int board, int position)
{
    const int place = board * positionsPerBoard() + position;
    return shared().channelMap.has(place) ? shared().channelMap[place] : records::noChannel;
}

// Returns whether the board was commanded, which ends its turn.
bool runPass(int channel)
{
    rounds->channel = channel;
    const base::ProfileBracket bracket(ChannelSlot);
    const Time start = now();
    Pass pass(channel, false);
    // One transfer a round at most is begun from here, and a channel that had its turn waits until
    // superviseBoard takes it out of hadTurns.
    pass.hasTimeForTransfer = !rounds->hasTransferred && !rounds->hadTurns.contains(channel);
    ExecuteChanLocal(pass);
    if (pass.hasTransferred || pass.hasLeftPulse)
        rounds->waited += now() - start;
    if (pass.hasTransferred) {
        rounds->hasTransferred = true;
        rounds->firstBoard = link::boardNumberOf(channel) + 1; // the next round's transfer is for others
        rounds->hadTurns.insert(channel);
    }
    return pass.EndFired;
}

} // namespace

// A skipped round restarts the idle time. With an interval of 200 ms and 3 rounds to skip, the
// turns at 200, 400 and 600 ms are dropped and the one at 800 ms is taken. A second after the last
// round the skips no longer count.
bool RoundSchedule::takeTurn(Time now, Time interval)
{
    if (now - m_idleSince < interval)
        return false;
    if (m_roundsToSkip == 0 || now - m_lastRoundEnd >= 1s)
        return true;
    --m_roundsToSkip;
    m_idleSince = now;
    return false;
}

// A round of 20 ms after 40 ms of idling is a load of 0.5 and costs 5 skips. The divisor is above
// 0 because takeTurn grants a round only after a whole interval.
void RoundSchedule::noteRound(Time start, Time end)
{
    constexpr double skipsAtHalfLoad = 10;
    const double load = double((end - start).count()) / double((start - m_idleSince).count());
    m_roundsToSkip = platform::roundTo(load * skipsAtHalfLoad).value_or(0);
    m_idleSince = m_lastRoundEnd = end;
}

Unit &executeAllUnit()
{
    return rounds;
}

void superviseBoard(int number)
{
    records::TVBBrdTypeStruct &board = shared().boards[number];
    if (platform::tick32() - board.LastERsetTime <= msBetweenActions)
        return;
    const bool endsWithCommand = base::settings().SystemType != 1;
    // A command at the last of 8 positions makes this 8: the loop finds nothing to do, and the
    // round after it begins at 0 again.
    int position = endsWithCommand && board.LastERsetPos != nobodyActed ? board.LastERsetPos + 1 : 0;
    board.LastERsetPos = nobodyActed;

    for (; position < positionsPerBoard(); ++position) {
        const int channel = channelAt(number, position);
        if (channel >= base::channelCount() || !runPass(channel))
            continue;
        board.LastERsetPos = quint16(position);
        board.LastERsetTime = platform::tick32();
        if (endsWithCommand)
            return;
    }
    if (!rounds->hasTransferred) // no other channel's transfer was due
        std::erase_if(rounds->hadTurns, [&](int each) { return link::boardNumberOf(each) == number; });
}

void ExecuteAll()
{
    constexpr int lastSupervisedSystem = 7;
    const int system = base::settings().SystemType;
    const Time start = now();
    // isRunning is tested before takeTurn, which counts down the skips, so a nested call during a
    // round uses up none.
    if (system == 2 || system > lastSupervisedSystem || rounds->isRunning
        || !rounds->schedule.takeTurn(start, stepTickInterval()))
        return;

    const QScopedValueRollback running(rounds->isRunning, true);
    const base::ProfileBracket bracket(RoundSlot);
    // `first` is fixed here because a pass may move firstBoard in the middle of the round. With 4
    // boards and a `first` of 2 the order is 2, 3, 0, 1, and a `first` of 4 wraps to 0.
    const int boards = base::settings().Channel_Controller_Boards, first = rounds->firstBoard;
    rounds->waited = {};
    rounds->hasTransferred = false;
    try {
        start::takeUpLateTests();
        for (int turn = 0; turn < boards; ++turn) {
            const int board = (first + turn) % boards;
            if (!link::isOutOfDate(board))
                superviseBoard(board);
            link::pollDuringLongSteps();
        }
    } catch (const std::exception &error) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = StepEvent::ExecuteAllFailed,
                              .Chan = rounds->channel,
                              .WinErrorStr = QString::fromUtf8(error.what())});
    }
    // Waiting counts as idling: 50 ms after 40 idle ones, 30 of them waited, give 20 / 70 and so 3
    // skips. A round that failed is noted as well.
    rounds->schedule.noteRound(start + rounds->waited, now());
}

} // namespace engine::exec
