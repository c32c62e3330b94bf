#pragma once

#include "engine/start/compiler/step/context.h"

// Amperes, volts, watts and ohms as fractions of a channel's scale. What lies above a range's full scale is
// refused, except in automatic range: there it gets the largest code, and the board changes the range.
namespace engine::start {

inline constexpr records::u16 largestCode16 = 0xFFFF; // as a limit: none
inline constexpr records::u32 largestCode32 = 0xFFFFFFFF;
inline constexpr records::u16 highestVoltageLimit = largestCode16 - 1;

// What power and resistance are scaled by.
struct PowerScale {
    double fullScale; // amperes
    double topVoltage;
    double span;
};

PowerScale powerScaleOf(const CompileTarget &target, double fullScale);

// A negative current gets its code in two's complement, which the board reads as such only in rates.
Refusable<records::u16> CurrentToCode(const StepCompileContext &context, double current, double fullScale);
// In steps of the smallest range.
Refusable<records::i64> ExtCurrentToCode(const StepCompileContext &context, double current, double fullScale);
Refusable<records::u16> VoltageToCode(const StepCompileContext &context, double voltage);
Refusable<records::u32> PowerToCode(const StepCompileContext &context, double power, PowerScale scale);
// The conductance, with 16 binary places.
Refusable<records::u32> ResistanceToCode(double resistance, PowerScale scale);

// A board would take a small negative current for nearly its full scale, and a negative power for none.
tl::unexpected<Refusal> negative(const char *quantity, int event);

// The nearest whole number, if a word can hold it.
Refusable<records::u16> toWord(double value, const char *what);

} // namespace engine::start
