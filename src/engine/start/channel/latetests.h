#pragma once

#include "engine/base/unit.h"

// Tests that an earlier run of the program has left running, and whose data files were out of reach when this
// one began. Without its file nobody knows the procedure of a test.
namespace engine::start {

Unit &lateTestsUnit();

// Tells of them in the log.
void awaitLateTests();
// Its board was reset, and asks in vain for the test.
void noteLostByBoard(int channel);
// Once a second at most: those whose files are back.
void takeUpLateTests();

} // namespace engine::start
