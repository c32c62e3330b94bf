#include "engine/link/commands/boardconfig.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/numbers.h"

namespace engine::link {
namespace {

using base::shared;
using records::TVBBrdTypeStruct;

constexpr int configPlace = 710;
constexpr int illegalTimingEvent = 77;
constexpr quint8 configCommand = 8;
constexpr quint8 userDelaysFlag = 2; // of SWFlags
constexpr int secondGenRange = 4;    // of SpecialRange

#pragma pack(push, 1)
struct BoardConfig {
    quint8 kind, brkType, activeChan;
    quint16 minorTic;
    quint8 ad_speed;
    std::array<quint8, 8> specialDevices;
    quint32 unused1;
    quint8 specialRange;
    quint8 unused2;
    std::array<quint8, 5> type5Options;
    quint8 usedPositions;
    quint8 powerOffDelay, changeDelay, isolationDelay;
    quint16 lostHeartbeat;
    quint8 variant;
};
#pragma pack(pop)
static_assert(parametersOffset + offsetof(BoardConfig, specialRange) == 35);
static_assert(parametersOffset + offsetof(BoardConfig, variant) == 48);

// In ticks of the board.
struct Delays {
    int isolation = 0, change = 0, powerOff = 0;
    bool areLegal = true;
};

Delays computedDelays(const TVBBrdTypeStruct &board)
{
    if (board.activeChan == 0)
        return {48, 80, 114};
    constexpr int longest = std::numeric_limits<quint8>::max();
    const double tickMs = (board.activeChan + 1) * board.minorTic / 1000.0;
    const auto ticksOf = [&](double ms) {
        return +platform::roundTo<quint16>(ms / tickMs).value_or(longest);
    };
    const int isolation = ticksOf(320) + 16;
    const int change = ticksOf(320) + isolation;
    const int powerOff = ticksOf(340) + change - 2;
    return {isolation, change, powerOff, std::max(change, powerOff) <= longest};
}

Delays userDelays(const TVBBrdTypeStruct &board)
{
    constexpr int shortest = 19;
    const bool isFirstGeneration = board.activeChan == 0;
    const int longest = isFirstGeneration ? 106 : 127;
    const int isolation = board.ISO_CONN_USER, change = board.CHG_CD_USER;
    const int powerOff = board.PWR_OFF_USER - (isFirstGeneration ? 0 : 2);
    return {isolation, change, powerOff,
            shortest <= isolation && isolation < change && change < powerOff
                && board.PWR_OFF_USER <= longest};
}

Delays delaysOf(int number)
{
    const TVBBrdTypeStruct &board = shared().boards[number];
    const Delays delays = board.SWFlags & userDelaysFlag ? userDelays(board)
                          : IsHighPowerBoard(number)     ? computedDelays(board)
                                                         : Delays();
    if (delays.areLegal)
        return delays;
    base::ReportSysEvent({.SysEventID = illegalTimingEvent,
                          .P1 = delays.isolation,
                          .P2 = delays.change,
                          .P3 = delays.powerOff,
                          .Brd = number,
                          .DisplayedEvent = true});
    base::showNextEvent();
    return {};
}

quint8 kindCode(const TVBBrdTypeStruct &board)
{
    if (board.SpecialRange == secondGenRange)
        return 1;
    if (isOneOf(board.brdType, 6, 7))
        return board.activeChan != 0 ? 1 : 3;
    return board.brdType;
}

quint8 specialRangeCode(const TVBBrdTypeStruct &board)
{
    if (hasWideBoards() || !hasSeveralRanges(board) || board.SpecialRange > secondGenRange)
        return 0;
    return board.SpecialRange == secondGenRange ? 1 : board.SpecialRange;
}

void enterType5Fields(BoardConfig &config, int board)
{
    config.type5Options = platform::valueAt<decltype(config.type5Options)>(
        platform::bytesOf(base::settings()), offsetof(records::TSystemRecord, RTG_DAC_hold_ticks));
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board
            && shared().positions[channel].Stat != records::ChannelState::NotUsed)
            config.usedPositions |= quint8(1 << (shared().extParams[channel].BrdPos & 7));
    }
}

BoardConfig configOf(int number)
{
    const TVBBrdTypeStruct &board = shared().boards[number];
    const Delays delays = delaysOf(number);
    BoardConfig config{.kind = kindCode(board),
                       .brkType = board.brkType,
                       .activeChan = board.activeChan,
                       .minorTic = board.minorTic,
                       .ad_speed = board.ad_speed,
                       .specialRange = specialRangeCode(board),
                       .powerOffDelay = quint8(delays.powerOff),
                       .changeDelay = quint8(delays.change),
                       .isolationDelay = quint8(delays.isolation),
                       .lostHeartbeat = quint16(board.SWFlags & userDelaysFlag ? board.DL_lost_heartbeat : 0),
                       .variant = quint8(board.brdType == 6   ? 1
                                         : board.brdType == 7 ? 2
                                                              : 0)};
    for (std::size_t position = 0; position < config.specialDevices.size(); ++position)
        config.specialDevices[position] = quint8(board.SpecialDevice[2 * position]);
    if (base::settings().SystemType == 5)
        enterType5Fields(config, number);
    return config;
}

} // namespace

void SendBoardConfig(int board)
{
    base::guarded(configPlace, [&] {
        if (!channelAt(board, 0))
            return;
        shared().boards[board].ad_speed = base::settings().SystemType == 6;
        MsgType message = boardRequest(board, configCommand);
        put<BoardConfig>(message, parametersOffset, configOf(board));
        SendBoardMessage(message);
    });
}

} // namespace engine::link
