#pragma once

#include "engine/base/unit.h"
#include "engine/exec/userlibs/trevik_userlib.h"

// The writes of user libraries to their batteries. The older boards get one each in 10 ms, from the channel
// that has waited longest beyond its write's delay. A channel that is not running loses its writes.
namespace engine::exec {

enum class SmbWriteAnswer : qint32 { Accepted = 0, NoRoom = 3, Refused = 4 };

Unit &smbWriteQueueUnit();
void initSmbWriteQueues();

SmbWriteAnswer QueueSmbWrite(int channel, const TSMBWriteRequest &request);
void sendSmbWriteNow(int channel, const TSMBWriteRequest &request);
void SMBWriteTimerTimer();

struct SmbWriteLoad {
    int BufferLoad = 0;
    int MaxLoad = 0;
};
SmbWriteLoad SMBWriteBufferLoad(int channel);

} // namespace engine::exec
