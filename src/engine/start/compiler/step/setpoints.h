#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

enum class Setpoints {
    ValueOnly,
    WithLimits,     // the first three
    WithRangeCodes, // and, in automatic range, a PerRangeBlock
};

// Checks the step's set point and limits against the channel's safe values and enters their codes into the
// step record.
Refusable<void> encodeSetpoints(StepCompileContext &context, Side side, Setpoints which);

#pragma pack(push, 1)

// Precedes the conditions of a charge or discharge step in automatic range.
struct PerRangeBlock {
    records::u16 ILim[rangeCount];
    records::u16 VLim[rangeCount];
    records::u32 PLim[rangeCount];
    records::u32 RLim[rangeCount];
    records::u8 Spare[16];
};

#pragma pack(pop)

static_assert(sizeof(PerRangeBlock) == 64 && offsetof(PerRangeBlock, RLim) == 32);

} // namespace engine::start
