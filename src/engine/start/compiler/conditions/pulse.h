#pragma once

#include "engine/start/compiler/step/context.h"

namespace engine::start {

// The words of a pulse end's WorkArea.
namespace PulseWord {
enum : int { LowCurrent, OnTime, OffTime, Reports, PulsesPerReport, LowLevelLow, LowLevelHigh, OnTimeShare };
}

inline constexpr records::u8 multiLevelPulseOper = 5;

// A "PulseLow" end. The values of the step's first five ends are the low level, the on-time, the period and
// two counts; on a board that runs multi-level pulses the first is the level's time and there are no others.
Refusable<void> encodePulseEnd(StepCompileContext &context, records::dlERParam &Er);

// Of a two-level pulse whose board would take the missing interval for 65,536 pulses. Others take it for one.
bool lacksInterval(const StepCompileContext &context);

} // namespace engine::start
