#pragma once

#include "calibration/core/tester/tester.h"

#include <set>

namespace calibration {

// What the operator reads about a channel that isn't simply available.
struct StateTexts {
    QString ofSilence; // behind "Channel 1 at Board 0, Position 0 has Status "
    QString ofState; // behind "Channel 1 is Suspended. All channels must normally have Available status for "
    QString ofRefusal; // behind "Channel 1 is not available. "
};

// Whether a change may go on that these channels should be available for. Asks once at most.
bool mayChange(const Tester &tester, const std::vector<int> &channels, const std::set<int> &silentBoards,
               const StateTexts &texts);

} // namespace calibration
