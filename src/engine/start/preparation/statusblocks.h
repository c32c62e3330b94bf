#pragma once

#include "engine/start/compiler/target.h"
#include "records/starttest.h"
#include "records/status.h"

// The states in which a board takes up a test, each made from an earlier one.
namespace engine::start {

// Step 1 of a called procedure. The step time goes on unless the step's Option1 forbids it.
records::chInfoType blockForCall(const records::chInfoType &present, char Option1);

// The step behind the call that was made in the state `atCall`.
records::chInfoType blockForReturn(const records::chInfoType &present, const records::chInfoType &atCall,
                                   char Option1);
// A waveform counts from a zero point in the middle of the counters.
void leaveWaveformCounters(records::chInfoType &block);

records::chInfoType blockForJump(const records::chInfoType &last, const records::TAdvancedStartData &start);

records::chInfoType BuildAdvancedStartBlock(const CompileTarget &target,
                                            const records::TAdvancedStartData &start,
                                            const records::chInfoType &source);

} // namespace engine::start
