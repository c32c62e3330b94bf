#pragma once

#include "engine/link/supervision/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"

// How a channel's position record tells the download what kind of start it waits for.
namespace engine::start {

using records::StartFlag, records::SubroutineMove;

using link::isLineDue, link::mustLoad;

constexpr StartFlag startFlagOf(const records::VBPositionData &position)
{
    return StartFlag(position.SMRFlag);
}

constexpr SubroutineMove subroutineMoveOf(const records::VBPositionData &position)
{
    return SubroutineMove(position.StSubFlag & ~records::leftForCallFlag);
}

} // namespace engine::start
