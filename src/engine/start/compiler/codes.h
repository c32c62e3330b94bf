#pragma once

#include "engine/start/compiler/context.h"

// Amperes, volts, watts and ohms as fractions of a channel's scale. What lies above a range's full scale is
// refused, except in automatic range: there it gets the largest code, and the board changes the range.
namespace engine::start {

inline constexpr records::u16 largestCode16 = 0xFFFF; // as a limit: none
inline constexpr records::u32 largestCode32 = 0xFFFFFFFF;

Refusable<records::u16> CurrentToCode(const StepCompileContext &context, double current, double fullScale);
// In steps of the smallest range.
Refusable<records::i64> ExtCurrentToCode(const StepCompileContext &context, double current, double fullScale);
Refusable<records::u16> VoltageToCode(const StepCompileContext &context, double voltage);
Refusable<records::u32> PowerToCode(const StepCompileContext &context, double power, double fullScale);
// The conductance, with 16 binary places.
Refusable<records::u32> ResistanceToCode(const StepCompileContext &context, double resistance,
                                         double fullScale);

} // namespace engine::start
