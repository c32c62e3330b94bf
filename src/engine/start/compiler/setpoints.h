#pragma once

#include "engine/start/compiler/context.h"

namespace engine::start {

// Checks the step's set point and its first three limits against the channel's safe values and enters their
// codes into the step record. In automatic range it appends the codes for each of the four ranges as well.
Refusable<void> encodeSetpoints(StepCompileContext &context, Side side);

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
