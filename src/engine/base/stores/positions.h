#pragma once

#include "engine/api/base.h"
#include "engine/base/stores/recordfiles.h"
#include "engine/base/unit.h"

// Position.dat and PositionEXT.dat: what runs on each channel. The exports LoadPosXX and
// StorePosXX(channel or allRecords) read and write them, and report their own failures.
namespace engine::base {

Unit &positionsUnit();

// PositionEXT.dat alone, for what changes with each reading: with that of all other such channels, and within
// a second.
void storeExtensionSoon(int channel);
void storeChangedExtensions(); // once a second

// What a step has assigned to variables, along with the fact that it has. Wherever the program ends, its next
// run neither lacks the assignments nor makes them again: they are in RunningStep.dat first.
void storeAssignments(int channel);

// The test information text of the channel's data file; empty when it has no file.
Result<QString> ReadActiveTestInfo(int channel);

} // namespace engine::base
