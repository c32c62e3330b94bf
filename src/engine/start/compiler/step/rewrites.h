#pragma once

#include "engine/start/compiler/step/context.h"

// The phases that change a step before it is encoded.
namespace engine::start {

// With UseOfVEndAsVlim a current step without limits gets its nearest voltage end as its voltage limit.
Refusable<void> addAutomaticVoltageLimit(StepCompileContext &context);

// Settles StepType. A waveform step becomes the rest in which the board waits for its first levels.
Refusable<void> resolveAliases(StepCompileContext &context);

// A hyper-switching board discharges by charging in range 4.
Refusable<void> applyHyperSwitching(StepCompileContext &context);

// The goto stays.
void setEnd(records::EndParam &end, QStringView type, QStringView oper, QStringView value);
void setGoto(records::EndParam &end, int step);

} // namespace engine::start
