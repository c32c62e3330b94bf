#pragma once

#include "calibration/core/tester/tester.h"

// Which place on which board serves each channel.
namespace calibration {

struct ChannelPlace {
    int board = 0, position = 0;
    bool operator==(const ChannelPlace &) const = default;
};
using Assignment = std::vector<ChannelPlace>; // by channel

Assignment storedAssignment(const Tester &tester);
// In the order of the boards.
Assignment defaultAssignment(const Tester &tester);
// How many positions the board has, from 0 to this one.
int lastPosition(const Tester &tester, int board);
int lastPosition(const Tester &tester, const records::BrdTypeStruct &board);

// `present` after the board has got or lost positions: its new activeChan is `last`. The other boards keep
// theirs. Fails when that can't be, also for a test or combined channels, unless these stand on another board
// and keep their numbers.
Result<Assignment> AdjustChanAssn(const Tester &tester, const Assignment &present, int board, int last);

// Each place exists and serves one channel only, and combined channels keep theirs: their board drives those
// that follow the first.
Result<void> checkAssignment(const Tester &tester, const Assignment &assignment);

// Ratings stay with their channel, which is right where its board has moved along with the cables. What to
// ask before channels get the places of others with other ratings by hand.
std::optional<QString> ratingsQuestion(const Tester &tester, const Assignment &assignment);

enum class Constants {
    StayWithChannel, // what somebody assigns by hand
    MoveWithPlace,   // a suggestion of AdjustChanAssn; new places have default ones
};
// The number of channels follows, and with it all files that count by channel, or none.
Result<void> saveAssignment(Tester &tester, const Assignment &assignment, Constants constants);

} // namespace calibration
