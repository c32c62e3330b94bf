#pragma once

#include "calibration/core/results/target.h"

#include <map>
#include <set>

// Slopes and offsets, in counts, between their measurement and the channel's files.
namespace calibration {

struct SlopeOffset {
    double slope = 1, offset = 0;
    // From a wanted current to the output; only of currents, and on system type 0.
    double outputSlope = 0, outputOffset = 0;
    // As new ones: the operator has answered that they are not to be stored. Only "Save" still does.
    bool isDeclined = false;

    bool isDefault() const { return slope == 1 && offset == 0; }
    bool operator==(const SlopeOffset &) const = default;
};

// What was measured or set to its default since the program has started, and not stored yet.
using NewConstants = std::map<Target, SlopeOffset>;

bool isWithinLimits(const metrology::ConstantLimits &limits, const SlopeOffset &constants);

void decline(NewConstants &constants, const std::vector<Target> &targets);

// Those in force.
SlopeOffset slopeOffsetOf(const Tester &tester, const Target &target);

// Whose last calibration was rejected. They aren't verified until one is stored.
using FailedCalibrations = std::set<Target>;

// Stores constants with today's date, and nothing else of the channel. False for those that the board can't
// hold or that are beyond the limits, which external ones lack. "Bad Cals Not Saved.log" lists them.
Result<bool> storeSlopeOffset(Tester &tester, const Target &target, const SlopeOffset &constants);

} // namespace calibration
