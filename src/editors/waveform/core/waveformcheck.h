#pragma once

#include "editors/waveform/core/compression.h"

#include <QStringList>

namespace waveform {

struct CheckOutcome {
    bool passed = true;
    QStringList messages; // at most two
};

// Whether the levels are long enough.
CheckOutcome CheckWaveform(const ProcessedLevels &processed, bool isVeruZuv);

// The row whose current is too high for its range; nothing when all fit.
std::optional<std::size_t> findTooHighCurrent(const Levels &levels, const TChanSpec &spec);

} // namespace waveform
