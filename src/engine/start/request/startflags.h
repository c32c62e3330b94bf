#pragma once

#include "engine/link/supervision/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/suspending.h"

// How a channel's position record tells the download what kind of start it waits for.
namespace engine::start {

using records::isLineDue, records::mustLoad;
using records::StartFlag, records::SubroutineMove;

constexpr StartFlag startFlagOf(const records::VBPositionData &position)
{
    return StartFlag(position.SMRFlag);
}

constexpr SubroutineMove subroutineMoveOf(const records::VBPositionData &position)
{
    return SubroutineMove(position.StSubFlag & ~records::leftForCallFlag);
}

} // namespace engine::start
