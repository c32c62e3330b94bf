#pragma once

#include "memshare/memshare.h"
#include "platform/processes/sharedmemory.h"
#include "records/status.h"

namespace memshare {

// The layout: the head, then one slot a channel, so that the block can grow without anything moving.
// Both have a fixed size; a new field takes its bytes from `spare`.
// Each 32-bit word that several programs write is changed atomically.
struct Head {
    quint32 channels; // the most that any program has asked for
    quint32 flags;
    qint32 testerWatchdog;
    qint32 shellWatchdog;
    quint32 outputs[256]; // by board: flag, output byte and blink mask, from the low byte up
    quint32 outputDelay;  // seconds
    char spare[1004];
};

struct ChannelSlot {
    records::chInfoType status;
    ShellRemoteRequest request;
    quint8 state;
    quint8 contactBoard; // from 1; 0 for the channel's own
    char spare[210];
};

static_assert(sizeof(Head) == 2048 && sizeof(ChannelSlot) == 1024);

// One program's view of the block.
class Block
{
public:
    static Result<Block> open(int channels);

    Head &head() const;
    // From 1; null beyond the channels of this view.
    ChannelSlot *slot(int channel) const;
    Result<void> flush() const;

private:
    int channelCount() const;
    void restoreAbove(int knownChannels) const;

    platform::SharedMemory m_memory;
};

} // namespace memshare
