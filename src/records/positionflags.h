#pragma once

#include "records/numbers.h"

// The flags and small codes in a position record.
namespace records {

// A position's SMRFlag: the kind of the start that the channel waits for or had last.
enum class StartFlag : u8 {
    NewTest = 0,
    Restart = 1, // also of a running test with its next procedure
    Call = 2,    // of a subroutine, as long as its start has not been prepared
    Advanced = 3,
};

// A position's StSubFlag without its top bit.
enum class SubroutineMove : u8 { None = 0, Entry = 1, Return = 2 };
inline constexpr u8 leftForCallFlag = 0x80; // the top bit: the calling step's leaving actions are due

// The bits of a position's Flags.
inline constexpr u8 waveformRunsFlag = 2;
inline constexpr u8 waveformReturnFlag = 4;
inline constexpr u8 powerFailurePendingFlag = 8; // system type 1 stops the channel when its next status comes
inline constexpr u8 variablesChangedFlag = 16;   // the next data point carries them
inline constexpr u8 waveformHasPlayedFlag = 32;  // a level has been seen

// Of a position's SmartBatteryFlags: the test goes on without its smart battery.
inline constexpr u8 outlastsSmartBatteryFlag = 1;

// The bits of its PendingFlags, which outlast the program.
inline constexpr u8 mustStandFlag = 1; // until somebody resumes, starts or clears the channel
// The data file holds the procedure that comes next, and the board may not. It is loaded before the cell
// starts.
inline constexpr u8 mustLoadFlag = 2;
// RegimePos is the line of a regime that comes next, and whose load has not begun. Until that line is
// prepared (smtbat is 0), the rest of the position is that of the line before.
inline constexpr u8 lineIsDueFlag = 4;
inline constexpr u8 directModeFlag = 8; // a client drives the test, or did before it fell silent
// Somebody or a client has suspended this very channel, until it is resumed or started.
inline constexpr u8 suspendedAloneFlag = 16;

} // namespace records
