#pragma once

#include "records/position.h"

namespace records {

// Whether there is a test on the channel: one that is to start, runs, stands, or has ended and not been
// cleared. Only a board out of reach hides that, and takes its free channels along. HdrPtr alone doesn't
// tell, since a test that is being started has none yet.
template<typename Position>
constexpr bool holdsTest(const Position &position)
{
    switch (position.Stat) {
        using enum ChannelState;
    case Active:
    case Suspended:
    case Completed:
    case Problem:
    case Reset:
    case Start:
    case PowerFail:
    case ShutDown:
    case Starting:
    case Waiting:
    case EDA:
    case SMBRefresh:
        return true;
    case NoController:
        return position.HdrPtr != 0;
    default:
        return false;
    }
}

} // namespace records
