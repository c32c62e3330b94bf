#pragma once

#include "records/forward.h"

#include <QString>
#include <tl/expected.hpp>

// The relay cycle of a board: from power off over the change of direction and the closing of the isolation
// relay to power on. The operator thinks in milliseconds, the board in ticks counted down.
namespace boards {

inline constexpr quint8 userTimingFlag = 2; // of a board's SWFlags

struct RelayDelays {
    double chgDis = 0, isoClose = 0, dacOn = 0; // ms
    bool operator==(const RelayDelays &) const = default;
};

struct UserTiming {
    RelayDelays delays;
    int lostHeartbeatSeconds = 30;
    bool operator==(const UserTiming &) const = default;
};

enum class DelayField { None, ChgDis, IsoClose, DacOn };

struct TimingRefusal {
    QString text;
    DelayField field = DelayField::None;
};

bool isHBrick(int brdType);
RelayDelays defaultDelays(int brdType);
// Only matters on boards of one channel, whose relay cycle doesn't follow their speed.
enum class Heartbeat { InRelayTicks, AtBoardSpeed };

// All of these take the type and the channel count from `board`; `speed` is the number in the speed field.
tl::expected<void, TimingRefusal> enterDefaultTiming(records::TVBBrdTypeStruct &board, double speed);
tl::expected<void, TimingRefusal> enterUserTiming(records::TVBBrdTypeStruct &board, double speed,
                                                  const UserTiming &timing,
                                                  Heartbeat heartbeat = Heartbeat::InRelayTicks);
UserTiming storedTiming(const records::TVBBrdTypeStruct &board, double speed,
                        Heartbeat heartbeat = Heartbeat::InRelayTicks);

} // namespace boards
