#pragma once

#include "editors/waveform/core/level.h"

#include <array>

namespace waveform {

struct SummaryField {
    QString caption;
    QString content;
};

// Of the processed levels and the number of loaded ones.
std::array<SummaryField, 12> summaryOf(const Levels &levels, std::size_t loaded);

QString FormatDuration(double seconds);

} // namespace waveform
