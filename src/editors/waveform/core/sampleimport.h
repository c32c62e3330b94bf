#pragma once

#include "editors/waveform/core/level.h"

#include <tl/expected.hpp>

namespace waveform {

struct ImportSettings {
    bool negativeIsCharge = false;
    char mode = 'I';
    double scale = 1;
};

struct ImportFailure {
    int line = 0;
    QString text;
};

// Lines of a time and a value, separated by a comma or a TAB, each of which becomes a level that lasts until
// the next. The first interval is left out, and the last value stays as long as the one before.
tl::expected<Levels, ImportFailure> ImportWaveformText(QByteArrayView file, const ImportSettings &settings);

} // namespace waveform
