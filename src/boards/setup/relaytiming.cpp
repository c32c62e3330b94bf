#include "boards/setup/relaytiming.h"

#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace boards {
namespace {

using records::TVBBrdTypeStruct;

constexpr int dacOnTick = 16;
constexpr double lowestIsolationTick = 19;
constexpr char cycleNotLegal[] = "Relay cycle timing is not legal.";

struct Cycle {
    Cycle(const TVBBrdTypeStruct &board, double speed, Heartbeat heartbeat = Heartbeat::InRelayTicks)
        : channels(board.activeChan + 1),
          tickMs(channels == 1 ? 10 : speed),
          beatMs(heartbeat == Heartbeat::AtBoardSpeed ? speed : tickMs),
          powerOffGap(channels == 1 ? 1 : 3),
          highestTick(channels == 1 ? 106 : 127)
    {}

    double ticksOf(double ms, int start = 0) const { return std::nearbyint(ms / tickMs + start); }
    double heartbeatStretch() const { return channels == 1 ? 1 : 1.125; }

    int channels;
    double tickMs, beatMs;
    int powerOffGap;
    int highestTick;
};

void enterTicks(TVBBrdTypeStruct &board, double isolation, double change, double powerOff)
{
    board.ISO_CONN_USER = quint8(isolation);
    board.CHG_CD_USER = quint8(change);
    board.PWR_OFF_USER = quint8(powerOff);
}

} // namespace

bool isHBrick(int brdType)
{
    return brdType == 6 || brdType == 7;
}

RelayDelays defaultDelays(int brdType)
{
    return isHBrick(brdType) ? RelayDelays{30, 20, 70} : RelayDelays{30, 30, 30};
}

tl::expected<void, TimingRefusal> enterDefaultTiming(TVBBrdTypeStruct &board, double speed)
{
    const Cycle cycle(board, speed);
    const RelayDelays delays = defaultDelays(board.brdType);
    const double isolation = std::max(lowestIsolationTick, cycle.ticksOf(delays.dacOn, dacOnTick));
    const double change = isolation + std::max(1.0, cycle.ticksOf(delays.isoClose));
    const double powerOff = change + std::max<double>(cycle.powerOffGap, cycle.ticksOf(delays.chgDis));
    if (powerOff > std::numeric_limits<quint8>::max())
        return tl::unexpected(TimingRefusal{cycleNotLegal});
    enterTicks(board, isolation, change, powerOff);
    return {};
}

tl::expected<void, TimingRefusal> enterUserTiming(TVBBrdTypeStruct &board, double speed,
                                                  const UserTiming &timing, Heartbeat kind)
{
    const Cycle cycle(board, speed, kind);
    const auto fits = [&](double tick, double lowest) { return tick >= lowest && tick <= cycle.highestTick; };
    const auto refusal = [&](const char *text, DelayField field) {
        return tl::unexpected(TimingRefusal{cycle.channels == 1 ? cycleNotLegal : text, field});
    };

    const double isolation = cycle.ticksOf(timing.delays.dacOn, dacOnTick);
    const double change = isolation + cycle.ticksOf(timing.delays.isoClose);
    const double powerOff = change + cycle.ticksOf(timing.delays.chgDis);
    if (!fits(isolation, lowestIsolationTick))
        return refusal("DAC ON delay is not legal.", DelayField::DacOn);
    if (!fits(change, isolation + 1))
        return refusal("ISO Close delay is not legal.", DelayField::IsoClose);
    if (!fits(powerOff, change + cycle.powerOffGap))
        return refusal("CHG/DIS delay is not legal.", DelayField::ChgDis);

    const double beats =
        timing.lostHeartbeatSeconds * cycle.channels / 8.0 / cycle.beatMs / cycle.heartbeatStretch() * 1000;
    const std::optional<quint16> heartbeat = platform::roundTo<quint16>(std::trunc(beats));
    if (!heartbeat)
        return tl::unexpected(TimingRefusal{"Lost heartbeat is too long for this board speed."});
    enterTicks(board, isolation, change, powerOff);
    board.DL_lost_heartbeat = *heartbeat;
    board.SWFlags |= userTimingFlag;
    return {};
}

UserTiming storedTiming(const TVBBrdTypeStruct &board, double speed, Heartbeat heartbeat)
{
    const Cycle cycle(board, speed, heartbeat);
    const double seconds =
        cycle.beatMs * (board.DL_lost_heartbeat * 8) / cycle.channels * cycle.heartbeatStretch() / 1000;
    return {{.chgDis = (board.PWR_OFF_USER - board.CHG_CD_USER) * cycle.tickMs,
             .isoClose = (board.CHG_CD_USER - board.ISO_CONN_USER) * cycle.tickMs,
             .dacOn = (board.ISO_CONN_USER - dacOnTick) * cycle.tickMs},
            platform::roundTo<int>(seconds).value_or(0)};
}

} // namespace boards
