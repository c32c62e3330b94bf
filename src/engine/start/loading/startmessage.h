#pragma once

#include "engine/base/unit.h"

// NewSentStartMsg, an export, turns the channels in state Start into running tests.
namespace engine::start {

Unit &startMessageUnit();

// At the program's start: what its last run had left between two procedures, or not yet loaded, goes on.
void takeUpInterruptedStarts();

// Makes a channel in state Start available again, without its test, user and chamber.
void cancelPreparedStart(int channel);

} // namespace engine::start
