#pragma once

#include "records/position.h"

// How a channel's position record tells the download what kind of start it waits for.
namespace engine::start {

enum class StartFlag : records::u8 { NewTest = 0, Restart = 1, Advanced = 3 }; // SMRFlag
enum class SubroutineMove : records::u8 { None = 0, Entry = 1, Return = 2 }; // StSubFlag without its top bit

// Of a position's Spare17: the data file holds the procedure that comes next, and the board may not. Stored,
// so the next run of the program loads the board before it starts the cell.
constexpr records::u8 mustLoadFlag = 2;

constexpr bool mustLoad(const records::VBPositionData &position)
{
    return position.Spare17 & mustLoadFlag;
}

constexpr StartFlag startFlagOf(const records::VBPositionData &position)
{
    return StartFlag(position.SMRFlag);
}

constexpr SubroutineMove subroutineMoveOf(const records::VBPositionData &position)
{
    return SubroutineMove(position.StSubFlag & 0x7F);
}

} // namespace engine::start
