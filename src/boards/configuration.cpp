#include "boards/configuration.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/boardmessage.h"
#include "records/channel.h"

namespace boards {
namespace {

using platform::isOneOf;
using records::TVBBrdTypeStruct;

constexpr quint8 configurationCommand = 8;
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

SwitchingDelays computedDelays(const TVBBrdTypeStruct &board)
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

SwitchingDelays userDelays(const TVBBrdTypeStruct &board)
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

quint8 kindCode(const TVBBrdTypeStruct &board)
{
    if (board.SpecialRange == secondGenRange)
        return 1;
    if (isOneOf(board.brdType, 6, 7))
        return board.activeChan != 0 ? 1 : 3;
    return board.brdType;
}

quint8 specialRangeCode(int systemType, const TVBBrdTypeStruct &board)
{
    if (hasWideBoards(systemType) || !hasSeveralRanges(board) || board.SpecialRange > secondGenRange)
        return 0;
    return board.SpecialRange == secondGenRange ? 1 : board.SpecialRange;
}

} // namespace

SwitchingDelays switchingDelays(const TVBBrdTypeStruct &board, bool isStrong)
{
    if (board.SWFlags & userDelaysFlag)
        return userDelays(board);
    return isStrong ? computedDelays(board) : SwitchingDelays();
}

bool isStrong(int systemType, const records::TVBChParm &channel)
{
    constexpr float strongWatts = 300;
    return isOneOf(systemType, 0, 6)
           && channel.maxV * std::max(+channel.chg.Imax, +channel.dis.Imax) >= strongWatts;
}

MsgType configurationRequest(int number, const Configuration &configuration)
{
    const TVBBrdTypeStruct &board = configuration.board;
    const SwitchingDelays delays = configuration.delays.areLegal ? configuration.delays : SwitchingDelays();
    BoardConfig config{.kind = kindCode(board),
                       .brkType = board.brkType,
                       .activeChan = board.activeChan,
                       .minorTic = board.minorTic,
                       .ad_speed = board.ad_speed,
                       .specialRange = specialRangeCode(configuration.systemType, board),
                       .type5Options = configuration.type5Options,
                       .usedPositions = configuration.usedPositions,
                       .powerOffDelay = quint8(delays.powerOff),
                       .changeDelay = quint8(delays.change),
                       .isolationDelay = quint8(delays.isolation),
                       .lostHeartbeat = quint16(board.SWFlags & userDelaysFlag ? board.DL_lost_heartbeat : 0),
                       .variant = quint8(board.brdType == 6   ? 1
                                         : board.brdType == 7 ? 2
                                                              : 0)};
    for (std::size_t position = 0; position < config.specialDevices.size(); ++position)
        config.specialDevices[position] = quint8(board.SpecialDevice[2 * position]);
    MsgType message = boardRequest(number, configurationCommand);
    put<BoardConfig>(message, parametersOffset, config);
    return message;
}

MsgType outputsRequest(int number, const TVBBrdTypeStruct &board, quint8 output, quint8 blink)
{
    MsgType message = boardRequest(number, configurationCommand);
    put<BoardConfig>(message, parametersOffset,
                     {.kind = board.brdType,
                      .brkType = board.brkType,
                      .activeChan = board.activeChan,
                      .minorTic = board.minorTic,
                      .ad_speed = board.ad_speed,
                      .specialDevices = {1, output, blink, '0', '0'}});
    return message;
}

bool hasSeveralRanges(const TVBBrdTypeStruct &board)
{
    return isOneOf(board.brdType, 1, 3, 6, 7);
}

} // namespace boards
