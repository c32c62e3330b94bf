#pragma once

#include "engine/start/compiler/target.h"
#include "formats/waveform/header.h"

#include <QString>

#include <tl/expected.hpp>

// Whether the levels of a waveform fit a channel. Reads nothing but its arguments and logs nothing.
namespace engine::start {

struct WaveformTarget : CompileTarget {
    float tickSeconds = 0;
    bool secondGeneration = false;
    bool IgnoreShortWFDuration = false;
};

// The most that the waveforms of a procedure ask for in a second.
struct WaveformRates {
    float LevelRate = 0;
    float RecordRate = 0;
};

// All that is wrong with the first badly written line; the code is that of the last finding. Or why the
// channel can't play a line.
struct LevelError {
    int line = 0;
    int code = 0;
    QString text;
};

// Calls `pause` every few milliseconds: a file may have millions of levels.
tl::expected<formats::TWaveformSummary, LevelError> checkLevels(
    QByteArrayView body, const WaveformTarget &target, void (*pause)() = [] {});

} // namespace engine::start
