#pragma once

#include "engine/start/files/storedprocedure.h"
#include "records/runningstep.h"

// What the formula of a step has set for another one. A board forgets it when it gets its procedure anew, so
// it is kept with the channel and entered into what is loaded.
namespace engine::start {

// The limits that `step`, from 0, gets now. False when there is no room for them.
bool keepSetPoints(int channel, int step, const records::dlAlgParam &limits);

void enterSetPoints(int channel, StoredProcedure &procedure);

// What still holds when the channel has got another procedure: that of those to which it will return, or has
// returned.
records::RunningStep::Procedure keptSetPoints(int channel, bool hasReturned);

} // namespace engine::start
