#include "memshare/memshare.h"

#include "memshare/block.h"

namespace memshare {
namespace {

Q_LOGGING_CATEGORY(lcMemShare, "memshare", QtInfoMsg)

// The shell calls from several threads.
struct OpenBlocks {
    std::mutex mutex;
    std::map<quint32, Block> byIndex;
    quint32 lastIndex = 0;
};

OpenBlocks &openBlocks()
{
    static OpenBlocks blocks;
    return blocks;
}

std::optional<Block> blockOf(const TMemShareData *handle)
{
    OpenBlocks &all = openBlocks();
    const std::scoped_lock lock(all.mutex);
    const auto found = all.byIndex.find(handle ? handle->Index : 0);
    return found == all.byIndex.end() ? std::nullopt : std::optional(found->second);
}

qint32 withSlot(const TMemShareData *handle, int channel, auto &&use)
{
    const std::optional<Block> block = blockOf(handle);
    ChannelSlot *slot = block ? block->slot(channel) : nullptr;
    if (!slot)
        return failed;
    use(*slot);
    return done;
}

qint32 codeOf(const Result<void> &outcome)
{
    if (!outcome)
        qCWarning(lcMemShare).noquote() << outcome.error();
    return outcome ? done : failed;
}

} // namespace

qint32 TrevikShellMemShareVersion()
{
    return interfaceVersion;
}

qint32 InitMemShare(TMemShareData *handle, qint32 channels)
{
    if (!handle)
        return failed;
    *handle = {};
    return codeOf(Block::open(channels).map([&](Block block) {
        OpenBlocks &all = openBlocks();
        const std::scoped_lock lock(all.mutex);
        handle->Index = ++all.lastIndex;
        all.byIndex.emplace(handle->Index, std::move(block));
    }));
}

qint32 CloseMemShare(TMemShareData *handle)
{
    OpenBlocks &all = openBlocks();
    const std::scoped_lock lock(all.mutex);
    return handle && all.byIndex.erase(std::exchange(handle->Index, 0)) ? done : failed;
}

qint32 FlushToFile(const TMemShareData *handle)
{
    const std::optional<Block> block = blockOf(handle);
    return block ? codeOf(block->flush()) : failed;
}

qint32 GetChInfo(const TMemShareData *handle, qint32 channel, records::chInfoType *status)
{
    return status ? withSlot(handle, channel, [&](ChannelSlot &slot) { *status = slot.status; }) : failed;
}

qint32 SetChInfo(const TMemShareData *handle, qint32 channel, const records::chInfoType *status)
{
    return status ? withSlot(handle, channel, [&](ChannelSlot &slot) { slot.status = *status; }) : failed;
}

} // namespace memshare
