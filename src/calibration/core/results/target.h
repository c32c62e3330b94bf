#pragma once

#include "calibration/core/channels/ranges.h"

#include <compare>

// What is calibrated and verified at a time.
namespace calibration {

// Beside the current ranges 1 to 4. The external controllers are ECC, which charges, and ELC.
inline constexpr int voltageRange = 0, externalRange = 5;

// Sorted as the logs list them.
struct Target {
    int channel = 0;
    bool charges = true;
    int range = fullRange;

    bool isVoltage() const { return range == voltageRange; }
    bool isExternal() const { return range == externalRange; }
    auto operator<=>(const Target &) const = default;
};

inline QString ModeName(bool charges)
{
    return charges ? "Charge" : "Discharge";
}

} // namespace calibration
