#pragma once

#include "records/position.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"

// What is judged alike wherever a channel is suspended or resumed, in the engine and the front end.
namespace records {

// The channel that drives the cell of this one: the first where several are joined. The others are Blocked.
template<typename Positions>
int drivingChannel(const Positions &positions, int channel)
{
    while (channel > 0 && positions[channel].Stat == ChannelState::Blocked)
        --channel;
    return channel;
}

// Whether the channel was paused, stopped by somebody, or has a problem that can be over.
constexpr bool allowsResume(const VBchInfoType &status, int systemType)
{
    constexpr u8 functionFailed = 164, endlessLoop = 194, noHeartbeat = 195;
    switch (status.RF2) {
    case StopReason::Paused:
    case functionFailed:
    case StopReason::Suspended:
    case endlessLoop:
    case noHeartbeat:
        return true;
    default:
        return status.RF2 >= StopReason::BoardResetRecorded || (status.RF2 <= 1 && systemType == 7);
    }
}

// Whether a channel with this reason (RF2) stands because its board was reset.
constexpr bool isBoardReset(int reason)
{
    return reason == StopReason::BoardResetRecorded || reason == StopReason::BoardReset;
}

// Whether the data file holds the test's next procedure, which the board may lack.
constexpr bool mustLoad(const VBPositionData &position)
{
    return position.PendingFlags & mustLoadFlag;
}

// Whether the regime's next line has yet to be loaded.
constexpr bool isLineDue(const VBPositionData &position)
{
    return position.PendingFlags & lineIsDueFlag;
}

// Whether the board has stopped the test for good. A test that is out of reach may go on.
constexpr bool needsReset(const VBPositionData &position, const VBchInfoType &status, int systemType)
{
    return position.Stat == ChannelState::Problem && modeOf(status) == Mode::Problem
           && !allowsResume(status, systemType) && !mustLoad(position)
           && !isLineDue(position); // or else the next procedure begins
}

} // namespace records
