#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

// NewSentStartMsg, an export, turns channels in state Start into running tests, a few a call. The front end
// calls it again and again while the start-confirmation word is set, and does all its other work in between.
namespace engine::start {

Unit &startMessageUnit();

// At the program's start: what its last run had left between two procedures, or not yet loaded, goes on.
void takeUpInterruptedStarts();

// For a channel in state Starting. Its board is loaded, or gets loaded first when the position tells so.
void startWithNextCall(int channel);

// Behind an answered start command, with the status in which the channel stood: the answer may have been a
// late reply to an earlier request. The command is repeated until the channel runs, or leaves state Starting.
void followStart(int channel, const records::VBchInfoType &standing);

// The next call does that. For a channel in state Starting, as long as its board stands; false when it has
// begun and stands again.
bool repeatLostStart(int channel);

// Whether the channel has yet to get its start command, or has not answered it.
bool isStartDue(int channel);

// From the beginning of a channel's load until its data file holds the procedure.
bool isBeingPrepared(int channel);
void notePrepared(int channel);

// For a channel whose test has got its next procedure, while the board has not. False for a new test, which
// is better given up.
bool loadWhenInReach(int channel, const QString &failure);

// Whether the operator knows that the test waits for its next procedure, which could not be prepared.
bool willPrepareAgain(int channel);

// Makes a channel in state Start available again, without its test, user and chamber.
void cancelPreparedStart(int channel);

} // namespace engine::start
