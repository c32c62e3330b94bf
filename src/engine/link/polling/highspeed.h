#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

// In a step that reports at "Max Rate" the board sends blocks of samples in place of data points. They wait
// until the data point that begins their step has been recorded; then each sample becomes a record.
namespace engine::link {

Unit &highSpeedUnit();

// Takes the block from the last reply.
void StoreHighSpeedBlock(int channel);

// To be called when an ordinary data point was recorded. Notes where a max-rate step begins, and writes what
// waited for it.
void FlushHighSpeedDPBuffer(int channel);

// Forgets the channel's blocks, when it is loaded anew.
void ClearChannelTableEntry(int channel);
// For the program's start. `last` is the last record of the channel's data file, from which a running step's
// samples go on. Its data points may be hours away.
void takeUpSamples(int channel, const records::chInfoType &last);

} // namespace engine::link
