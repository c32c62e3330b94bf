#pragma once

#include "engine/start/files/storedprocedure.h"
#include "records/forward.h"
#include "records/positionflags.h"
#include "records/runningstep.h"

// What the formula of a step has set for another one. A board forgets it when it gets its procedure anew, so
// it is kept with the channel and entered into what is loaded.
namespace engine::start {

// The limits that `step`, from 0, gets now. False when there is no room for them.
bool keepSetPoints(int channel, int step, const records::dlAlgParam &limits);

bool hasKeptSetPoints(int channel, int step);

void enterSetPoints(int channel, StoredProcedure &procedure);

// What still holds when the channel has got another procedure by `move`: that of those to which it will
// return, or has returned. Behind a change or a jump also that of each step which is as it was in the section
// at `headerBefore`, so that an edited value wins. The callers' counted loops are kept too.
records::RunningStep::Procedure keptSetPoints(int channel, records::SubroutineMove move,
                                              records::FilePointer headerBefore);

} // namespace engine::start
