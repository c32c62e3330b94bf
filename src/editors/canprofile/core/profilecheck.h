#pragma once

#include "editors/canprofile/core/signalrows.h"

#include <functional>

namespace canedit {

struct Fault {
    size_t row;
    Column column;
    QString sentence;
};

// The first thing for which the tester couldn't use the profile. Tries each formula with up to 1,000 raw
// values, and an empty one becomes "X". `goOn` hears how much is done, from 0 to 1, and ends the check with
// false.
std::optional<Fault> TestExpressions(SignalRows &rows, const std::function<bool(double done)> &goOn);

// The signals whose names no formula of a procedure can hold: "CAN_T-1" is "CAN_T" minus 1.
QStringList namesOutsideFormulas(const SignalRows &rows);

// The signed signals of which the tester makes a high number where they are negative.
SignalRows withoutTheirSign(const SignalRows &rows);

} // namespace canedit
