/*
 * Maps the shared block into this program and keeps a copy of the channels' status in a file.
 * Opening raises the channel count in the head to what this program asks for, and the channels
 * gained by that take their status from the file. Later access goes through head and slot, and
 * flush writes the statuses back.
 */
#include "memshare/block.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "records/sharedtable.h"
#include "records/system.h"

namespace memshare {
namespace {

constexpr qsizetype statusSize = sizeof(records::chInfoType);

// One packed status a channel.
QString backingFile()
{
    return platform::homeFolder() + "/TrevikShellMemShare.dat";
}

QByteArray flushedStatus()
{
    return platform::readFile(backingFile()).value_or(QByteArray());
}

} // namespace

Result<Block> Block::open(int channels)
{
    if (channels < 1 || channels > records::channelMapSize)
        return failure(QString("No tester has %1 channels.").arg(channels));
    const auto size = qsizetype(sizeof(Head) + channels * sizeof(ChannelSlot));
    return platform::SharedMemory::open("TrevikShellMemShare", size).map([&](platform::SharedMemory memory) {
        Block block;
        block.m_memory = std::move(memory);
        const auto count = block.m_memory.wordAt<quint32>(offsetof(Head, channels));
        quint32 known = count;
        // A failed exchange reloads `known`, so the loop ends once this program or another has
        // raised the count far enough. From 8 to 64, `known` stays 8 and channels 9 to 64 are
        // restored; when 8 are asked for and 64 known, nothing is.
        while (known < quint32(channels) && !count.compare_exchange_weak(known, quint32(channels))) {
        }
        block.restoreAbove(int(std::min(known, quint32(channels))));
        return block;
    });
}

Head &Block::head() const
{
    return *reinterpret_cast<Head *>(m_memory.bytes().data());
}

ChannelSlot *Block::slot(int channel) const
{
    if (channel < 1 || channel > channelCount())
        return nullptr;
    return reinterpret_cast<ChannelSlot *>(m_memory.bytes().data() + sizeof(Head)) + (channel - 1);
}

Result<void> Block::flush() const
{
    QByteArray content;
    for (int channel = 1; channel <= channelCount(); ++channel)
        content.append(platform::bytesOf(slot(channel)->status));
    // A program that sees fewer channels than another leaves the rest as they are.
    return platform::replaceFile(backingFile(), content + flushedStatus().mid(content.size()));
}

int Block::channelCount() const
{
    // Counted from the size of this view, not from the head, whose count another program may have
    // raised beyond what is mapped here.
    return int((m_memory.bytes().size() - sizeof(Head)) / sizeof(ChannelSlot));
}

void Block::restoreAbove(int knownChannels) const
{
    const QByteArray flushed = flushedStatus();
    for (int index = knownChannels; index < channelCount(); ++index)
        slot(index + 1)->status = platform::valueAt<records::chInfoType>(flushed, index * statusSize);
}

} // namespace memshare
