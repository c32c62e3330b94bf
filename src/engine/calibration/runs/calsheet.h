#pragma once

#include "metrology/constantlimits.h"
#include "metrology/ranges.h"
#include "metrology/twopoint.h"
#include "platform/result.h"

// A channel's constants as rows of texts. A row that holds a slope has its offset in the next one.
namespace engine::calibration {

namespace CalRow {

inline constexpr int voltage = 1, external = 11, firstOutput = 13, lastConstant = 20, vsense = 21, last = 22;

constexpr int measured(int range)
{
    return 11 - 2 * range;
}

constexpr int output(int range)
{
    return 21 - 2 * range;
}

} // namespace CalRow

// System types 6 and 7.
bool hasAuxProcessors();

struct CalSheet {
    int channel = 0;
    metrology::Direction direction = metrology::Direction::Charge;
    std::array<QString, CalRow::last + 1> newValues{}; // by row; an empty one changes nothing

    QString label(int row) const;
    QString presentValue(int row) const; // up to lastConstant
    void enter(int row, metrology::Line constants);
    // The new values of voltages and currents that a good reading doesn't give, by name. Of the others nobody
    // knows the limits.
    QStringList beyondLimits(const metrology::ConstantLimits &limits) const;

    // Checks every new value, then stamps and stores. Sending them to the board is the caller's.
    // `isVoltageMode` matters with auxiliary processors, where one voltage pair serves both directions.
    Result<void> store(bool isVoltageMode) const;
};

// Those that can be calibrated, from 4 downwards.
std::vector<int> calibratedRangesOf(int channel);

} // namespace engine::calibration
