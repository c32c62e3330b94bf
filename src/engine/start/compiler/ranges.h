#pragma once

#include "engine/start/compiler/context.h"

namespace engine::start {

// The values of a board's SpecialRange.
namespace SpecialRange {
enum : int { Dual = 1, Triple = 2, HyperSwitching = 4 };
}

// Sets RangeCode and StepRangeRatio.
Refusable<void> chooseRange(StepCompileContext &context);

// Sets TickLength and TickCorrection.
Refusable<void> readBoardTick(StepCompileContext &context);

// The step's range as its conditions carry it to the board.
records::u8 rangeByte(const StepCompileContext &context);

} // namespace engine::start
