#pragma once

#include "boards/setup/settings.h"
#include "calibration/core/boards/assignment.h"
#include "records/channel.h"

// "Save Board": from what the operator has typed to the tester's files.
namespace calibration {

// The switch in Debug.ini, which only counts on system type 0.
bool offersOwnTiming(const Tester &tester);

struct BoardChange {
    records::BrdTypeStruct record{};
    std::optional<bool> usesOwnTiming; // nothing: as before
    Assignment suggestion;             // empty: `present` stays right
    bool hasNewChannels = false;
    bool needsOtherFirmware = false;
};

// Changes nothing yet. `present` is the assignment that the operator sees.
tl::expected<BoardChange, boards::TimingRefusal>
changeOf(const Tester &tester, int board, const boards::BoardSettings &settings, const Assignment &present);

// The record, and the states of the channels whose positions come or go.
Result<void> saveBoard(Tester &tester, int board, const BoardChange &change);

} // namespace calibration
