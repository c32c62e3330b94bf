#pragma once

#include "boards/setup/settings.h"

// From what the operator has chosen to a board's record, its file and the board itself.
namespace engine::dialogs {

// The switch in Debug.ini.
bool usesBoardTimingData();

// Fails when one of its channels is more than available, blocked or without a position.
Result<void> checkBoardIsIdle(int board);

// `board` with the settings; they change nothing yet. Without a timing it keeps what it was given,
// or else gets that of its type.
tl::expected<records::TVBBrdTypeStruct, boards::TimingRefusal>
withTiming(const records::TVBBrdTypeStruct &board, const boards::BoardSettings &settings);

// Stores and sends the record, and brings the states of the board's channels up to date. A failure changes
// nothing. False: it is stored, but the board didn't take it.
Result<bool> saveBoard(int board, const records::TVBBrdTypeStruct &record);

// Asks the operator about a board type that doesn't suit the channel's power. True: do not save.
bool QuitBdPwrSelection(int Chan, int BrdType);

} // namespace engine::dialogs
