#pragma once

#include "platform/sharedmemory.h"
#include "records/status.h"

namespace memshare {

// The layout: the head, then one slot a channel, so that the block can grow without anything moving.
// Both have a fixed size; a new field takes its bytes from `spare`.
struct Head {
    quint32 channels; // the most that any program has asked for
    char spare[1020];
};

struct ChannelSlot {
    records::chInfoType status;
    char spare[768];
};

static_assert(sizeof(Head) == 1024 && sizeof(ChannelSlot) == 1024);

// One program's view of the block.
class Block
{
public:
    static Result<Block> open(int channels);

    // From 1; null beyond the channels of this view.
    ChannelSlot *slot(int channel) const;
    Result<void> flush() const;

private:
    int channelCount() const;
    void restoreAbove(int knownChannels) const;

    platform::SharedMemory m_memory;
};

} // namespace memshare
