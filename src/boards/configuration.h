#pragma once

#include "boards/frame.h"
#include "records/forward.h"

// What a channel board is told about itself.
namespace boards {

// The steps of a relay cycle, in ticks of the board.
struct SwitchingDelays {
    int isolation = 0, change = 0, powerOff = 0;
    bool areLegal = true; // others could harm the power stage
};

// `isStrong` when a channel of the board is strong. All zeros leave them to the board.
SwitchingDelays switchingDelays(const records::TVBBrdTypeStruct &board, bool isStrong);
// It can deliver 300 W or more; only on system types 0 and 6.
bool isStrong(int systemType, const records::TVBChParm &channel);

struct Configuration {
    int systemType = 0;
    const records::TVBBrdTypeStruct &board;
    SwitchingDelays delays;
    // Only on system type 5.
    std::array<quint8, 5> type5Options{};
    quint8 usedPositions = 0; // a bit for each
};
MsgType configurationRequest(int board, const Configuration &configuration);

// The digital outputs of a wide board travel in a configuration of their own.
MsgType outputsRequest(int number, const records::TVBBrdTypeStruct &board, quint8 output, quint8 blink);

// The boards with more than one current range.
bool hasSeveralRanges(const records::TVBBrdTypeStruct &board);

} // namespace boards
