#pragma once

#include "engine/link/supervision/channelstate.h"
#include "records/position.h"

// How a channel's position record tells the download what kind of start it waits for.
namespace engine::start {

enum class StartFlag : records::u8 { NewTest = 0, Restart = 1, Advanced = 3 }; // SMRFlag
enum class SubroutineMove : records::u8 { None = 0, Entry = 1, Return = 2 }; // StSubFlag without its top bit

using link::lineIsDueFlag, link::isLineDue;
using link::mustLoadFlag, link::mustLoad;

constexpr StartFlag startFlagOf(const records::VBPositionData &position)
{
    return StartFlag(position.SMRFlag);
}

constexpr SubroutineMove subroutineMoveOf(const records::VBPositionData &position)
{
    return SubroutineMove(position.StSubFlag & 0x7F);
}

} // namespace engine::start
