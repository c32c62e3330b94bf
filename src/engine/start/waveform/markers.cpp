/*
 * Puts the marker steps and their end records on the board, and later leads the channel past them.
 * PrepareWaveformMarkers writes both tables and, if boards are verified, reads them back. Once a
 * block has been loaded, SendWaveformRefill changes the last level of the other half to jump
 * straight into the new block. If that comes too late or fails, the level still leads to its
 * marker, so the jump is a shortcut and the markers must be in place first.
 */
#include "engine/start/waveform/markers.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/dumps.h"
#include "engine/start/board/verification.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/events.h"
#include "engine/start/waveform/block.h"
#include "engine/start/waveform/halftransfer.h"
#include "platform/bytes.h"
#include "records/procedures/endkinds.h"
#include "records/status.h"

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;

enum Event : int { StepDiffers = 145, RecordDiffers = 146 };

// The values of BlockJumpMethod in Debug.ini.
enum JumpMethod : int {
    RewriteRecord = 1,
    WriteGoto = 2,
    RewriteHalfRecord = 4,
    WriteCopy = 5,
    // Handled by join just like WriteCopy.
    WriteCopySlowly = 6
};

using MarkerSteps = std::array<dlAlgParam, 3>;
using MarkerRecords = std::array<dlERParam, 4>;

// Step numbers count from 1, places in the board's table from 0.
constexpr int firstMarkerIndex = MarkerStep::AfterFirstHalf - 1;
constexpr quint16 stepsAddress = firstStepAddress + firstMarkerIndex * sizeof(dlAlgParam);
constexpr quint16 recordsAddress = endAreaAddress + markerEndPointer;
constexpr MarkerSteps markerSteps{markerStep, markerStep, markerStep};

// A waveform's step time runs on through all of its levels, for months.
MarkerRecords markerRecords(int channel)
{
    // The end time is set so high that it is not reached in practice; its target is the step after
    // the one in the channel's status. The fourth record isn't listed and keeps its defaults.
    return {{{.SType = EndKind::StepTime,
              .Oper = Operator::Equal,
              .Value = highHalfOfNever | std::numeric_limits<qint32>::max(),
              .SGoto = u8(base::shared().status[channel].Step + 1)},
             {},
             {.SType = EndKind::NoReport}}};
}

template<typename Table>
bool verifyOnBoard(int channel, quint16 address, const Table &table, int round)
{
    const auto bytes = TransferBoardSegment(channel, address, sizeof table);
    // A failed read counts as not held, but reports no event.
    if (!bytes)
        return false;
    const auto held = platform::valueAt<Table>(*bytes);
    bool same = true;
    for (int index = 0; index < std::ssize(table); ++index) {
        if (isHeldAs(table[index], held[index]))
            continue;
        // Goes on after a difference, so that each entry that differs is reported and dumped.
        same = false;
        constexpr bool isStep = std::is_same_v<Table, MarkerSteps>;
        reportChannelEvent(channel, isStep ? StepDiffers : RecordDiffers,
                           isStep ? firstMarkerIndex + index : index);
        DumpBoardTransfer(channel, isStep ? DumpKind::MarkerStep : DumpKind::MarkerRecord,
                          bytesOf(table[index]), bytesOf(held[index]), round, isStep ? 0 : index);
    }
    return same;
}

// The way out of the last level of a half.
struct Joint {
    int half;

    // The last level of the half, counted from 0: levelsPerBlock - 1 for the first half, 2 *
    // levelsPerBlock - 1 for the second.
    quint16 address() const { return levelRecordsAddress((half + 1) * levelsPerBlock - 1); }
    // A step number, counted from 1: the first half leads to levelsPerBlock + 1, the second back
    // to 1.
    u8 nextHalf() const { return u8(half == 0 ? levelsPerBlock + 1 : 1); }

    bool bypassMarker(dlERParam &end) const
    {
        // Only a jump to this half's own marker is changed. An end that leads elsewhere, such as
        // to Finished, keeps its target, and so does one that was changed before.
        const bool leadsToMarker = end.SGoto == MarkerStep::AfterFirstHalf + half;
        if (leadsToMarker)
            end.SGoto = nextHalf();
        return leadsToMarker;
    }
};

Result<void> sendFast(int channel, QByteArrayView bytes, quint16 address)
{
    constexpr int pauseUs = 1000;
    return link::SendChannelDataFast(channel, bytes, address, pauseUs, link::FastFrame::SubCommand7);
}

Result<void> rewriteRecord(int channel, Joint joint, int size)
{
    return readBoardMemory(channel, joint.address(), size)
        .and_then([&](const QByteArray &held) -> Result<void> {
            auto end = platform::valueAt<dlERParam>(held);
            // Nothing is written if the record doesn't lead to the marker, and that counts as
            // success.
            if (!joint.bypassMarker(end))
                return {};
            const QByteArrayView bytes = bytesOf(end).first(size);
            return link::IsSecondGenBoard(channel) ? sendFast(channel, bytes, joint.address())
                                                   : writeBoardMemory(channel, joint.address(), bytes);
        });
}

Result<void> writeCopy(int channel, Joint joint)
{
    // A local copy, so the stored records still lead to the marker. Both ends are changed because
    // the second may merely repeat the time end. No read from the board is needed.
    LevelRecords copy = waveFormData(channel).EndOfBlockERs[joint.half];
    joint.bypassMarker(copy[0]);
    joint.bypassMarker(copy[1]);
    for (dlERParam &record : copy)
        setSequenceStamp(record, quint8(channel));
    return sendFast(channel, bytesOf(copy), joint.address());
}

Result<void> join(int channel, Joint joint)
{
    // Only second-generation boards follow the setting. A value without a case writes nothing and
    // succeeds, which leaves the channel to the marker.
    switch (link::IsSecondGenBoard(channel) ? base::debugSettings().BlockJumpMethod : RewriteHalfRecord) {
    case RewriteRecord:
        return rewriteRecord(channel, joint, sizeof(dlERParam));
    case RewriteHalfRecord:
        return rewriteRecord(channel, joint, offsetof(dlERParam, WorkArea));
    case WriteGoto:
        // Sends the single byte of the target, without reading the record first.
        return sendFast(channel, bytesOf(joint.nextHalf()), joint.address() + offsetof(dlERParam, SGoto));
    case WriteCopy:
    case WriteCopySlowly:
        return writeCopy(channel, joint);
    default:
        return {};
    }
}

} // namespace

bool PrepareWaveformMarkers(int channel)
{
    constexpr int rounds = 3;
    constexpr double pauseSeconds = 0.05;
    const MarkerRecords ends = markerRecords(channel);
    bool stepsHeld = false, endsHeld = false;
    for (int round = 0; round < rounds && !(stepsHeld && endsHeld); ++round) {
        // A table that is already held is not written again; only the missing one is repeated.
        stepsHeld = stepsHeld || writeBoardMemory(channel, stepsAddress, bytesOf(markerSteps));
        endsHeld = endsHeld || writeBoardMemory(channel, recordsAddress, bytesOf(ends));
        // Without verification a successful write is taken as held. With it, the result of reading
        // back replaces that of the write, so a table that differs is written again in the next
        // round.
        if (!boardsAreVerified())
            continue;
        letBoardSettle(channel);
        stepsHeld = verifyOnBoard(channel, stepsAddress, markerSteps, round);
        endsHeld = verifyOnBoard(channel, recordsAddress, ends, round);
        link::waitForBoardOf(channel, pauseSeconds);
    }
    link::waitForBoardOf(channel, pauseSeconds);
    return stepsHeld && endsHeld;
}

void SendWaveformRefill(int channel, int boardStep, quint32 block)
{
    // The block was loaded into its own half, so the way out to be changed is that of the other
    // one.
    const Joint joint{.half = 1 - halfOf(block)};
    const int firstStep = joint.half * levelsPerBlock;
    const int played = boardStep - firstStep;
    // The channel went on while the block was being sent. A step of the other half is from before.
    const int latest = waveFormData(channel).LastStep - firstStep;
    const int most = base::debugSettings().MaxStepInBlockForBypass;
    // With a bypass limit of 20, a board at step 19 of the half is still led past the marker and
    // one at step 20 is not. The latest step must pass the same test, unless it lies outside this
    // half.
    if (played < 0 || played >= most || (latest >= most && latest < levelsPerBlock) || !boardsAreVerified())
        return;
    // No harm is done: the marker step catches the channel.
    if (const Result<void> joined = join(channel, joint); !joined)
        qCInfo(lcStart).noquote() << joined.error();
}

} // namespace engine::start
