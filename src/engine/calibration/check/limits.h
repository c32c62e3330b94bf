#pragma once

#include "metrology/ranges.h"
#include "platform/result.h"

#include <functional>

// A channel's safety limits.
namespace engine::calibration {

struct Limit {
    float records::CdParm::*field; // Vsafe, Ilim or Plim
    metrology::Direction direction;

    float of(const records::TVBChParm &channel) const;
    void set(records::TVBChParm &channel, double value) const;
};

// As the specifications are shown.
QString specText(double value);

// The value of what was typed for it.
Result<double> checkLimit(int channel, Limit limit, const QString &text);

int highestAuxNumber();

// These three need the right to edit specifications from their caller. They store, then tell the board.
Result<void> setSpecifications(int channel, const std::function<void(records::TVBChParm &)> &edit);
Result<void> copyFromPreviousChannel(int channel);
Result<void> copyToBoard(int channel);

} // namespace engine::calibration
