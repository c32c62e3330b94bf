#pragma once

#include "editors/waveform/core/level.h"

#include <tl/expected.hpp>

namespace waveform {

// The lines of a waveform file; the tester puts its header in front when it accepts them.
QByteArray levelLines(const Levels &levels);

struct InvalidLevel {
    int number = 0; // from 1
};
tl::expected<Levels, InvalidLevel> parseLevelLines(QByteArrayView file, bool isVeruZuv);

// What the level lacks for a file that can be opened again; empty when it is whole.
QString missingIn(const TQWFStep &level, bool isVeruZuv);

} // namespace waveform
