/*
 * Chooses and fills the status block from which the board takes up a procedure. The position
 * record's flags decide between a plain start, an advanced start, a call, a return, a jump and a
 * resume, and each takes its earlier state from another place: shared status, last record, the
 * section of the call, or an archive. Counts of a regime are then carried on and the channel's
 * address is set last. On the way the functions change the shared position record and LastFlow,
 * and may write to the data file, so preparing twice isn't the same as once.
 */
#include "engine/start/preparation/startingstatus.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/commands/memory.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/readback.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/preparation/recorder.h"
#include "engine/start/preparation/statusblocks.h"
#include "engine/start/pulses/stepimage.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/elapsed.h"
#include "records/layouts.h"
#include "records/positionext.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// The later of the last status and the last record: if the board has cleared its counters meanwhile, the test
// keeps its own.
chInfoType presentStatus(int channel)
{
    chInfoType status{};
    records::PackStatusRecord(shared().status[channel], status);
    const chInfoType recorded = ReadLastDataRecord(channel).value_or(status);
    // The record wins only with a higher number; at equal numbers the status is used. If there is
    // no record to read, value_or makes both the same.
    chInfoType latest = recorded.Rec_Number > status.Rec_Number ? recorded : status;
    latest.cycle &= link::cycleMask;
    return latest;
}

chInfoType addressed(chInfoType block, int channel)
{
    const int system = base::settings().SystemType;
    block.Chan = u8(channel);
    // Chan holds only the low byte. On these systems channel 300 becomes Chan 44 and HiChByte 1,
    // since 300 = 256 + 44.
    if (system >= 1 && system <= 3)
        block.HiChByte = u8(channel >> 8);
    block.status = u8(shared().combinedChannels[channel].NumBlocked);
    return block;
}

Result<chInfoType> lastStatusIn(const Result<DataFile> &file)
{
    return file.and_then(&DataFile::lastRecord).map([](const PlacedRecord &last) {
        return last.record.chInfo;
    });
}

Result<chInfoType> statusAtCall(const DataFile &file)
{
    return file.currentSection().and_then(
        [&](const FileSection &section) { return file.statusAtCall(section); });
}

const StepParam &firstWithOptions(const StepImage &steps, int number)
{
    // Do and AdvanceCycle steps do no work of their own, so the options that tell what to keep are
    // read from the first step behind them. `number` counts from 1.
    while (isDo(steps.kind(number)) || steps.kind(number) == StepKind::AdvanceCycle)
        ++number;
    return steps[number];
}

Result<chInfoType> returnFromCall(int channel, const StepImage &steps)
{
    const Result<chInfoType> atCall = DataFile::ofChannel(channel).and_then(statusAtCall);
    if (!atCall)
        return atCall;
    // atCall.Step counts from 0 and `steps` from 1: a call with Step 4 is step 5, so the step
    // behind it is 4 + 2 = 6.
    const StepParam &next = firstWithOptions(steps, atCall->Step + 2);
    chInfoType block = addressed(blockForReturn(presentStatus(channel), *atCall, next), channel);

    VBPositionData &position = shared().positions[channel];
    // The flag must be read before it is cleared below. It tells that the counters in the block
    // still stand as a waveform left them.
    if (position.Flags & waveformReturnFlag)
        leaveWaveformCounters(block);
    position.Flags &= u8(~(waveformReturnFlag | waveformRunsFlag));
    // At level 0 the channel is back in the outermost procedure, so no subroutine is marked as
    // running any more.
    if (position.SubLvl == 0)
        position.StSubFlag = 0;
    VBPositionDataExt &extension = shared().positionExts[channel];
    extension.ParallelR_amp_ticks = extension.ParallelR_watt_ticks = 0;
    extension.ParallelR_LastT = 0;
    extension.ParallelR_LastV = 0;

    // The outcome doesn't matter: the download sends the status again, and verifies it.
    static_cast<void>(
        link::SendChannelDataSegments(channel, platform::bytesOf(block), link::statusPointAddress, 0.02f));
    return block;
}

// The tick length of the board that made the last record; that of the present one when the file doesn't tell.
float recordedTickLength(const DataFile &file, CompileTarget target)
{
    const auto bytes = file.lastSection().and_then(
        [&](const FileSection &section) { return file.read(section.header.brdPtr, sizeof(BrdTypeStruct)); });
    const auto board = bytes ? platform::valueAt<BrdTypeStruct>(*bytes) : BrdTypeStruct{};
    // A failed read gives a zeroed board, whose minorTic of 0 leaves the present board in place.
    // `target` is a copy, so the caller's board stays as it is.
    if (board.minorTic != 0)
        target.board = {.activeChan = board.activeChan, .minorTic = board.minorTic};
    return target.TickLength();
}

Result<chInfoType> continueArchivedTest(DataFile &file, const CompileTarget &target,
                                        const TAdvancedStartData &start, Mode lastFlow)
{
    constexpr u8 normalEnd = 0xC1, continuedEnd = 0xA0; // of RF2
    constexpr double msPerHundredth = 10;
    Result<PlacedRecord> last = file.lastRecord();
    if (!last)
        return failure(last.error());
    // The mark of a normal end is replaced in the file itself, since the test goes on behind that
    // record. If this can't be written, the start fails before a block is built.
    if (last->record.chInfo.RF2 == normalEnd) {
        last->record.chInfo.RF2 = continuedEnd;
        if (const Result<void> written = file.writeStatus(*last); !written)
            return failure(written.error());
    }
    const double tick = target.TickLength(), recordedTick = recordedTickLength(file, target);
    chInfoType recorded = last->record.chInfo;
    // Ticks are as long as the board makes them. 500 ticks of a recorder with length 2 are 1000
    // ticks of a board with length 1, so the test keeps its real duration.
    recorded.test_time = platform::roundTo<u64>(recorded.test_time * recordedTick / tick).value_or(0);
    chInfoType block = BuildAdvancedStartBlock(target, start, recorded, lastFlow);
    // start.Step counts from 1 and recorded.Step from 0, so this holds only if the test goes on in
    // the very step of the last record. At another step the half-cycles stay cleared. A recorder
    // that can't be read has the same effect and isn't an error.
    if (Result<CompileTarget> recorder = recorderOf(file); recorder && start.Step == recorded.Step + 1) {
        // The recorder comes without settings, but the conversion of its energy depends on the
        // system type.
        recorder->settings = target.settings;
        carryHalfCycles(block, recorded, *recorder, target, lastFlow);
    }
    if (start.AddShelfTime)
        block.test_time +=
            platform::roundTo<u64>(double(platform::msSince(last->record.dt)) / msPerHundredth / tick)
                .value_or(0);
    return block;
}

chInfoType withStartCycle(chInfoType block, int channel)
{
    VBPositionData &position = shared().positions[channel];
    // The start cycle serves one start only. Whoever calls this a second time gets 0.
    block.cycle = position.initCycle;
    position.initCycle = 0;
    return block;
}

Result<chInfoType> blockOfAdvancedStart(int channel)
{
    const TAdvancedStartData &start = pendingStart(channel).advanced;
    const CompileTarget target = compileTarget(channel);
    if (start.AppendToArchive) {
        // Opened for update, because continuing may rewrite the last record's status. A failure to
        // open passes through lastFlow, so the check below covers `file` as well.
        Result<DataFile> file = DataFile::ofChannel(channel, DataFile::Mode::Update);
        const Result<Mode> lastFlow = file.and_then(&DataFile::lastFlow);
        if (!lastFlow)
            return failure(lastFlow.error());
        shared().status[channel].LastFlow = u8(*lastFlow);
        return continueArchivedTest(*file, target, start, *lastFlow);
    }
    const chInfoType block = BuildAdvancedStartBlock(target, start, {}, Mode::Idle);
    // A cycle below 1 means that none was asked for. Only then is the position's start cycle used
    // up.
    return start.Cycle < 1 ? withStartCycle(block, channel) : block;
}

// The changed procedure may have another step, or none, where the channel stands between a waveform's last
// level and the step behind it, or before the first. A step that somebody has forced is the next one also
// where the channel has yet to leave a level for it.
chInfoType outsideWaveform(int channel, chInfoType last)
{
    // A forced step alone isn't enough: without a zero point the counters aren't those of a
    // waveform, and the status stays as it is.
    const bool isForced = base::runningStep(channel).forcedTo != 0 && hasZeroPoint(countersOf(last));
    if (last.Step != MarkerStep::Finished - 1 && !isForced)
        return last;
    // The block's Step counts from 0, hence the 1 less. The step begins anew, so its time and
    // counters go before the waveform's sums are cleared.
    last.Step = u8(stepBehindMarker(channel) - 1);
    last.step_time = 0;
    setCounters(last, {});
    leaveWaveformCounters(last);
    return last;
}

Result<chInfoType> blockByKindOfStart(int channel, const StepImage &steps)
{
    const VBPositionData &position = shared().positions[channel];
    // This comes before the branches, since an advanced start that appends to an archive sets
    // LastFlow again from the file.
    if (startFlagOf(position) != StartFlag::Restart)
        shared().status[channel].LastFlow = 0;
    if (startFlagOf(position) == StartFlag::Advanced)
        return blockOfAdvancedStart(channel);
    if (startFlagOf(position) != StartFlag::Restart)
        return withStartCycle({}, channel);
    if (subroutineMoveOf(position) == SubroutineMove::Return)
        return returnFromCall(channel, steps);
    if (subroutineMoveOf(position) == SubroutineMove::Entry)
        return blockForCall(presentStatus(channel), firstWithOptions(steps, 1));
    // What is left is a jump or a resume. Both go on from the last record in the file, not from
    // the shared status.
    return lastStatusIn(DataFile::ofChannel(channel)).map([&](const chInfoType &last) {
        const PendingStart &pending = pendingStart(channel);
        return pending.isJump() ? blockForJump(last, pending.advanced) : outsideWaveform(channel, last);
    });
}

// The tests of a regime count their cycles, time and records on from the one before.
Result<chInfoType> CarryRegimeStatus(int channel, chInfoType block)
{
    const VBPositionData &position = shared().positions[channel];
    const QString name =
        base::withoutLineNumber(platform::baseNameOf(platform::trimmedText(position.DataFileName)));
    // Archives of a regime are numbered from 000 while RegimePos counts from 1, so the test at
    // position 2 looks for 000 and the one at position 3 for 001.
    const QString path = archiveFolder() + "\\" + name + "_"
                         + platform::formatMask(u"000", position.RegimePos - 2) + "."
                         + base::FormatChannelNumber(channel);
    // Without an archive the block keeps its own counts. One that exists but can't be read makes
    // the start fail.
    if (!platform::fileExists(path))
        return block;
    return lastStatusIn(DataFile::open(path)).map([&](const chInfoType &last) {
        block.cycle = last.cycle;
        block.test_time = last.test_time;
        block.Rec_Number = last.Rec_Number;
        return block;
    });
}

} // namespace

Result<chInfoType> prepareStartingStatus(int channel, std::span<const StepParam> steps)
{
    // A call, a return or a jump goes on from the running test, which has carried the regime's counts
    // already.
    const VBPositionData &position = shared().positions[channel];
    const bool followsInRegime = position.RegimePos > 1 && startFlagOf(position) != StartFlag::Restart;
    // The address is set last because the blocks of jumps and advanced starts have HiChByte
    // cleared, and those taken from a file carry the address of the channel that recorded them.
    return blockByKindOfStart(channel, StepImage(steps))
        .and_then([&](const chInfoType &block) {
            return followsInRegime ? CarryRegimeStatus(channel, block) : block;
        })
        .map([&](const chInfoType &block) { return addressed(block, channel); });
}

} // namespace engine::start
