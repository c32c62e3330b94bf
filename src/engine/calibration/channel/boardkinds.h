#pragma once

#include "records/channel.h"

namespace engine::calibration {

// Of brdType.
enum BoardType : quint8 {
    SingleRangeBoard = 0,
    MultirangeBoard = 1,
    FastMultirangeBoard = 3,
    H3Brick = 6,
    H2Brick = 7
};

// Of SpecialRange.
enum RangeLayout : quint8 { DualRange = 1, TripleRange = 2, HyperSwitch = 4 };

// The bits of an ExtParam's mode.
enum ExternalControl { HasECC = 1, HasELC = 2 };

// For running it by hand; a mode with any other bit has neither.
constexpr bool hasExternal(const records::TVBExtParam &ext, ExternalControl control)
{
    return ext.mode == control || ext.mode == (HasECC | HasELC);
}

} // namespace engine::calibration
