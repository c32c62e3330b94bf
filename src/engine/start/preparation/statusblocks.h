#pragma once

#include "engine/start/compiler/target.h"
#include "records/forward.h"
#include "records/vocabulary.h"

// The states in which a board takes up a test, each made from an earlier one.
namespace engine::start {

// Step 1 of a called procedure. As at any other change of step, time, charge and energy begin anew unless
// the options of `next`, the first step that has any, let them go on.
records::chInfoType blockForCall(const records::chInfoType &present, const records::StepParam &next);

// The step behind the call that was made in the state `atCall`. A rest goes on showing the charge and energy.
records::chInfoType blockForReturn(const records::chInfoType &present, const records::chInfoType &atCall,
                                   const records::StepParam &next);
// A waveform counts from a zero point in the middle of the counters.
void leaveWaveformCounters(records::chInfoType &block);

// Boards look for a new half-cycle between two steps, but not in the first one that they are given. That is
// of `kind`.
void beginHalfCycle(records::chInfoType &block, int kind);
records::chInfoType blockForJump(const records::chInfoType &last, const records::TAdvancedStartData &start);

// `lastFlow` is the mode of the last charge or discharge in the file that is continued; Idle without one.
records::chInfoType BuildAdvancedStartBlock(const CompileTarget &target,
                                            const records::TAdvancedStartData &start,
                                            const records::chInfoType &source, records::Mode lastFlow);
// The half-cycles of `record`, which the channel `recorder` has made, for a test that goes on in the same
// step.
void carryHalfCycles(records::chInfoType &block, const records::chInfoType &record,
                     const CompileTarget &recorder, const CompileTarget &target, records::Mode lastFlow);
// The other way round: time, place, charge and energy at a record that was made by the channel `recorder`.
records::TAdvancedStartData advancedStartAt(const CompileTarget &recorder, const records::chInfoType &record,
                                            records::Mode lastFlow);

} // namespace engine::start
