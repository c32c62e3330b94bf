#pragma once

#include "engine/base/neighbours/start.h"
#include "engine/base/unit.h"

// Going on with a test that was interrupted. ResumePosDLL is an export.
namespace engine::start {

Unit &resumeNoticesUnit(); // what the operator is told beside his work

// After a board's reset. The test stands until it is restarted, which happens only where the settings want it
// and nobody has stopped it.
neighbours::ReloadOutcome reloadAfterReset(int channel);
bool areTestsRestarted(); // whether the settings want it
void restartAfterReset(int channel);
// Whether that is to happen, once its board is set up.
bool isRestartDue(int channel);

// Both at once, as after a power failure. Returns whether the board holds the channel's test again; don't
// start the channel otherwise.
bool ResumeAfterReload(int channel);

// Whether the channel was paused, stopped by somebody, or has a problem, as the RF2 of its status tells.
bool allowsResume(int channel);

// A multi-level pulse can't go on from a problem; the operator is told so. `inProblem` assumes one whatever
// the channel's state.
bool CanResumeChannel(int channel, bool inProblem);

// The type code of a compiled step, counted from 0; 0 when the channel has no test.
int ReadStoredStep(int channel, int step);

} // namespace engine::start
