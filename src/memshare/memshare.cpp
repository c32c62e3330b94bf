/*
 * Implements the library's C calls on top of Block. InitMemShare files an open block under a
 * number and writes that number into the caller's handle; later calls find the block by it and
 * fail when there is none. Most calls go through withSlot or withHead, which do the lookup and
 * turn it into a return code. Words that several programs change are handled with atomic
 * operations, and the answering calls write only where the partner's value is still the one that
 * was read.
 */
#include "memshare/memshare.h"

#include "memshare/block.h"
#include "platform/processes/broadcast.h"
#include "records/layouts.h"

namespace memshare {
namespace {

Q_LOGGING_CATEGORY(lcMemShare, "memshare", QtInfoMsg)

// The shell calls from several threads.
struct OpenBlocks {
    // Guards the map and the counter within this process; it does nothing for the shared memory
    // itself.
    std::mutex mutex;
    std::map<quint32, Block> byIndex;
    // Counts on with each opening instead of reusing numbers, so that a copy of a closed handle
    // doesn't reach a block opened later.
    quint32 lastIndex = 0;
};

OpenBlocks &openBlocks()
{
    static OpenBlocks blocks;
    return blocks;
}

// Hands out a copy, so that the lock is held for the lookup alone and not while the caller works
// on the block.
std::optional<Block> blockOf(const TMemShareData *handle)
{
    OpenBlocks &all = openBlocks();
    const std::scoped_lock lock(all.mutex);
    // Numbers are given out from 1, so 0 finds nothing, be it from a null handle, a zeroed one or
    // a closed one.
    const auto found = all.byIndex.find(handle ? handle->Index : 0);
    return found == all.byIndex.end() ? std::nullopt : std::optional(found->second);
}

// `use` runs only when the handle is open and the channel lies within its view; otherwise nothing
// is touched.
qint32 withSlot(const TMemShareData *handle, int channel, auto &&use)
{
    const std::optional<Block> block = blockOf(handle);
    ChannelSlot *slot = block ? block->slot(channel) : nullptr;
    if (!slot)
        return failed;
    use(*slot);
    return done;
}

qint32 withHead(const TMemShareData *handle, auto &&use)
{
    const std::optional<Block> block = blockOf(handle);
    if (!block)
        return failed;
    use(block->head());
    return done;
}

// `read` is taken by value because a failed exchange overwrites it. Equal `read` and `served` mean
// that there is nothing to answer, so the shared word isn't touched.
template<typename Word>
void exchangeIfUnchanged(Word &shared, Word read, Word served)
{
    if (read != served)
        std::atomic_ref(shared).compare_exchange_strong(read, served);
}

// All 256 bytes are compared and copied, also those behind the first zero, so a caller must hand
// back `read` exactly as it got it.
void exchangeIfUnchanged(char (&shared)[256], const char (&read)[256], const char (&served)[256])
{
    if (!std::ranges::equal(read, served) && std::ranges::equal(shared, read))
        std::ranges::copy(served, shared);
}

void splitOutput(quint32 word, quint8 *flag, quint8 *out, quint8 *blink)
{
    *flag = quint8(word);
    *out = quint8(word >> 8);
    *blink = quint8(word >> 16);
}

// The three bytes travel in one word, so that a reader never gets the flag of one write with the
// output of another. Flag 0x01, output 0x0F and blink mask 0xF0 make 0x00F00F01.
quint32 joinOutput(quint8 flag, quint8 out, quint8 blink)
{
    return quint32(flag | out << 8 | blink << 16);
}

// The caller gets only the code; the text of the error goes to the log.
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
    // The handle was cleared before this, so if opening fails its Index stays 0 and later calls
    // with it fail too.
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
    // The Index is zeroed before the erasing, so a second close of the same handle looks for 0,
    // erases nothing and returns failed.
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

qint32 VBSetChInfo(const TMemShareData *handle, qint32 channel, const records::VBchInfoType *status)
{
    if (!status)
        return failed;
    // Packs straight into the shared slot, so readers find the same layout as after SetChInfo.
    return withSlot(handle, channel,
                    [&](ChannelSlot &slot) { records::PackStatusRecord(*status, slot.status); });
}

qint32 GetStateInfo(const TMemShareData *handle, qint32 channel, quint8 *state)
{
    return state ? withSlot(handle, channel, [&](ChannelSlot &slot) { *state = slot.state; }) : failed;
}

qint32 SetStateInfo(const TMemShareData *handle, qint32 channel, const quint8 *state)
{
    return state ? withSlot(handle, channel, [&](ChannelSlot &slot) { slot.state = *state; }) : failed;
}

qint32 GetRemoteInfo(const TMemShareData *handle, qint32 channel, ShellRemoteRequest *request)
{
    return request ? withSlot(handle, channel, [&](ChannelSlot &slot) { *request = slot.request; }) : failed;
}

qint32 SetRemoteInfo(const TMemShareData *handle, qint32 channel, const ShellRemoteRequest *request)
{
    return request ? withSlot(handle, channel, [&](ChannelSlot &slot) { slot.request = *request; }) : failed;
}

qint32 AnswerRemoteInfo(const TMemShareData *handle, qint32 channel, const ShellRemoteRequest *read,
                        const ShellRemoteRequest *served)
{
    if (!read || !served)
        return failed;
    // Each field is decided by itself. If Start was read and None served while a partner added
    // Stop, Command is cleared, but Request is None in both `read` and `served` and so keeps the
    // Stop.
    return withSlot(handle, channel, [&](ChannelSlot &slot) {
        exchangeIfUnchanged(slot.request.Text1, read->Text1, served->Text1);
        exchangeIfUnchanged(slot.request.Text2, read->Text2, served->Text2);
        // Before the cleared fields, on which the partner waits.
        exchangeIfUnchanged(slot.request.Refused, read->Refused, served->Refused);
        exchangeIfUnchanged(slot.request.Request, read->Request, served->Request);
        exchangeIfUnchanged(slot.request.Command, read->Command, served->Command);
    });
}

qint32 GetFlagsInfo(TMemShareData *handle, quint32 *flags)
{
    if (!flags)
        return failed;
    // What was got is remembered as the base for the next SetFlagsInfo. The handle is used only
    // inside, where the lookup has already ruled out null.
    return withHead(handle, [&](Head &head) { *flags = handle->KnownFlags = std::atomic_ref(head.flags); });
}

qint32 SetFlagsInfo(TMemShareData *handle, const quint32 *flags)
{
    if (!flags)
        return failed;
    return withHead(handle, [&](Head &head) {
        // Only the difference from the remembered word is applied. With 0x41 known and 0x01 given,
        // the first step sets nothing and the second clears 0x40 alone; a 0x80 that another
        // program set meanwhile stays.
        const quint32 known = std::exchange(handle->KnownFlags, *flags);
        std::atomic_ref(head.flags) |= *flags & ~known;
        std::atomic_ref(head.flags) &= *flags | ~known;
    });
}

qint32 GetOutByte(const TMemShareData *handle, const quint8 *board, quint8 *flag, quint8 *out, quint8 *blink)
{
    if (!board || !flag || !out || !blink)
        return failed;
    // One atomic load feeds all three results, so they belong to the same write. A board number is
    // a byte and the array has 256 entries, so it can't run past the end.
    return withHead(
        handle, [&](Head &head) { splitOutput(std::atomic_ref(head.outputs[*board]), flag, out, blink); });
}

qint32 SetOutByte(const TMemShareData *handle, const quint8 *board, const quint8 *flag, const quint8 *out,
                  const quint8 *blink)
{
    if (!board || !flag || !out || !blink)
        return failed;
    return withHead(
        handle, [&](Head &head) { std::atomic_ref(head.outputs[*board]) = joinOutput(*flag, *out, *blink); });
}

qint32 AnswerOutByte(const TMemShareData *handle, quint8 board, quint8 keep, quint8 flag, quint8 out,
                     quint8 blink)
{
    return withHead(handle, [&](Head &head) {
        // The expected word is rebuilt from what the caller got. Flag 3 with `keep` 2 leaves 2,
        // while output and blink mask stay. If a partner has written other values since, the word
        // differs and its new flag survives.
        exchangeIfUnchanged(head.outputs[board], joinOutput(flag, out, blink),
                            joinOutput(flag & keep, out, blink));
    });
}

qint32 SetOutDelay(const TMemShareData *handle, quint32 seconds)
{
    return withHead(handle, [&](Head &head) { std::atomic_ref(head.outputDelay) = seconds; });
}

qint32 GetOutDelay(const TMemShareData *handle, quint32 *seconds)
{
    return seconds ? withHead(handle, [&](Head &head) { *seconds = std::atomic_ref(head.outputDelay); })
                   : failed;
}

qint32 SetContactBoard(const TMemShareData *handle, qint32 channel, quint8 board)
{
    return withSlot(handle, channel, [&](ChannelSlot &slot) { slot.contactBoard = board; });
}

qint32 GetContactBoard(const TMemShareData *handle, qint32 channel, quint8 *board)
{
    return board ? withSlot(handle, channel, [&](ChannelSlot &slot) { *board = slot.contactBoard; }) : failed;
}

qint32 RenewOutByte(const TMemShareData *handle, quint8 board)
{
    return withHead(handle, [&](Head &head) {
        // A word of zero counts as never set, and such a board is left alone.
        if (std::atomic_ref(head.outputs[board]) == 0)
            return;
        std::atomic_ref(head.outputs[board]) |= 1;
        // Raised after the output is marked as new, so that a tester that acts on this flag finds
        // the mark already there.
        std::atomic_ref(head.flags) |= DigitalOutputs;
    });
}

qint32 ResetWDTester(const TMemShareData *handle)
{
    return withHead(handle, [](Head &head) { std::atomic_ref(head.testerWatchdog) = 0; });
}

qint32 IncrWDTester(const TMemShareData *handle)
{
    // An atomic increment, so that no count is lost when several programs raise it at once.
    return withHead(handle, [](Head &head) { ++std::atomic_ref(head.testerWatchdog); });
}

qint32 GetWDTester(const TMemShareData *handle, qint32 *count)
{
    return count ? withHead(handle, [&](Head &head) { *count = std::atomic_ref(head.testerWatchdog); })
                 : failed;
}

qint32 ResetWDShell(const TMemShareData *handle)
{
    return withHead(handle, [](Head &head) { std::atomic_ref(head.shellWatchdog) = 0; });
}

qint32 IncrWDShell(const TMemShareData *handle)
{
    return withHead(handle, [](Head &head) { ++std::atomic_ref(head.shellWatchdog); });
}

qint32 GetWDShell(const TMemShareData *handle, qint32 *count)
{
    return count ? withHead(handle, [&](Head &head) { *count = std::atomic_ref(head.shellWatchdog); })
                 : failed;
}

qint32 SendAlarm(const TMemShareData *handle, qint32 source, qint32 code)
{
    // The head isn't needed; withHead only makes sure that the handle is open before anything is
    // sent.
    return withHead(handle, [&](Head &) { platform::broadcast(alarmMessage, source, code); });
}

} // namespace memshare
