#pragma once

#include "engine/base/unit.h"

// In a step that reports at "Max Rate" the board sends blocks of samples in place of data points. They wait
// until the data point that begins their step has been recorded; then each sample becomes a record.
namespace engine::link {

Unit &highSpeedUnit();

// Takes the last reply.
void StoreHighSpeedBlock(int channel);

// After an ordinary data point was recorded: notes where a max-rate step begins, and writes what waited for
// it.
void FlushHighSpeedDPBuffer(int channel);

// Forgets the channel's blocks, when it is loaded anew.
void ClearChannelTableEntry(int channel);

} // namespace engine::link
