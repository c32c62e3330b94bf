#include "engine/link/polling/schedule.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

constexpr quint32 resistanceMeasurementMs = 300;
constexpr quint32 impedanceMeasurementMs = 1000;
constexpr quint32 edaIntervalMs = 100, busyEdaIntervalMs = 200;
constexpr double longestAnalyzerLoadDays = 120.0 / 86400;

struct Schedule {
    qint64 passBegan = 0;
    quint32 LastEDAPollTime = 0;
    bool edaBoardIsDriven = false;
    quint32 InACR = 0; // the tick at which a pulse-resistance measurement was reported
};

constinit UnitOf<Schedule> state;

quint32 millisecondsSince(quint32 tick)
{
    return GetTickDiff(tick, platform::tick32());
}

bool isDue(const base::TBoardComms &board, qint64 now)
{
    return board.NextPingIncr == 0 || board.NextPing < now;
}

bool takeTurn(base::TBoardComms &board, qint64 now)
{
    if (!isDue(board, now))
        return false;
    if (board.NextPingIncr == 0) { // as often as its network interface allows, and whenever somebody asks
        constexpr qint64 microsecond = platform::counterFrequency / 1'000'000;
        board.NextPing = std::max(board.NextPing, now + base::settings().MinTxTime_us * microsecond);
        return true;
    }
    // The next poll is due by the time at which this one was, so that the pauses between the front end's
    // ticks don't add up to a lower rate. Boards that were due together stay so, and can be asked together.
    board.NextPing += board.NextPingIncr;
    if (board.NextPing < state->passBegan + board.NextPingIncr / 2)
        board.NextPing = state->passBegan + board.NextPingIncr;
    return true;
}

bool takeEdaTurn()
{
    if (millisecondsSince(state->LastEDAPollTime) < (isAnalyzerBusy() ? busyEdaIntervalMs : edaIntervalMs))
        return false;
    state->LastEDAPollTime = platform::tick32();
    return true;
}

bool isMeasuringResistance()
{
    if (state->InACR != 0 && millisecondsSince(state->InACR) > resistanceMeasurementMs)
        state->InACR = 0;
    return state->InACR != 0;
}

bool isMeasuringImpedance(records::TVBBrdTypeStruct &board)
{
    if (!isOneOf(base::settings().SystemType, 1, 2) || board.ACimpInProgress == 0)
        return false;
    const quint32 age = millisecondsSince(board.ACimpInProgress);
    if (age > impedanceMeasurementMs)
        board.ACimpInProgress = 0;
    return age <= impedanceMeasurementMs;
}

} // namespace

Unit &scheduleUnit()
{
    return state;
}

std::optional<int> NewNextBoard(int board)
{
    const qint64 now = platform::counter();
    if (board < 0)
        state->passBegan = now;
    while (++board < boardCount()) {
        base::TBoardComms &comms = base::arrays().boardComms[board];
        if (!takeTurn(comms, now))
            continue;
        if ((comms.BoardType == EdaBoard && !takeEdaTurn())
            || (comms.BoardType != ChannelBoard && isMeasuringResistance()))
            break;
        return board;
    }
    return std::nullopt;
}

std::vector<int> boardsDueBehind(int board)
{
    const qint64 now = platform::counter();
    std::vector<int> due;
    while (++board < boardCount()) {
        if (isDue(base::arrays().boardComms[board], now))
            due.push_back(board);
    }
    return due;
}

qint64 nextDueMoment()
{
    // Boards that fall due together share a pass: one for each would cost more than all the polling.
    constexpr qint64 millisecond = platform::counterFrequency / 1000;
    qint64 moment = std::numeric_limits<qint64>::max();
    for (int board = 0; board < boardCount(); ++board) {
        const base::TBoardComms &comms = base::arrays().boardComms[board];
        moment = std::min(moment, comms.NextPing + (comms.NextPingIncr != 0 ? millisecond : 0));
        if (isSmartBatteryBoard(board) && hasQueuedSmbRequests(smbIndexOf(board)))
            moment = std::min(moment, platform::counter() + millisecond);
    }
    return moment;
}

bool mustBeLeftAlone(int board)
{
    if (isChannelBoard(board))
        return isMeasuringImpedance(base::shared().boards[board]) || isBusyWithPulse(board);
    if (base::arrays().boardComms[board].BoardType == EdaBoard)
        return state->edaBoardIsDriven;
    return hasQueuedSmbRequests(smbIndexOf(board));
}

void noteResistanceMeasurement(bool inProgress)
{
    state->InACR = inProgress ? platform::tick32() : 0;
}

bool isAnalyzerBusy()
{
    platform::DateTime &activity = *base::shared().analyzerHeartbeat;
    // The clock may have been set back since.
    if (activity > 1 && std::abs(platform::now() - activity) > longestAnalyzerLoadDays)
        activity = 0;
    return activity > 1;
}

void setEdaBoardDriven(bool driven)
{
    state->edaBoardIsDriven = driven;
}

} // namespace engine::link
