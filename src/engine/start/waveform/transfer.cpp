/*
 * Compiles a channel's waveform block by block and puts each block into one half of the ring on
 * the board. The next block follows from the number and offset in WaveFormData; its number is
 * stored with the channel's position before sendBlock fills the ring, applies the live limits and
 * transmits. Number and offset move on only once the board has answered, so an unanswered block
 * stays due. Refused levels are logged, and a channel that can't go on without its levels is
 * stopped and kept standing.
 */
#include "engine/start/waveform/transfer.h"

#include "engine/api/start.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/waveform/halftransfer.h"
#include "engine/start/waveform/livelimits.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/status.h"

namespace engine::start {
namespace {

enum ProfileSlot { LoadSlot = 58, CompileSlot = 90, SendSlot = 91 };

// Of the events logged for one refusal, this is the one that carries its sentence.
constexpr int cannotPlayEvent = 154;

// A waveform whose file can't be read is suspended: the levels on the board would run out and end it, and the
// file may be back in a minute.
void suspendUnreadable(int channel, const Refusal &refusal)
{
    // The block stays due after a failed read, so this may be reached again while the stop is
    // still under way. The channel is then neither stopped nor reported twice.
    if (link::isStopPending(channel))
        return;
    suspendWaveform(channel, refusal);
    base::ShowSafeMessage(
        QString("Channel %1 was suspended, because its waveform can't be read. %2 See to the cause, "
                "then resume the channel.")
            .arg(QString::number(base::shownNumber(channel)), refusal.sentence));
}

bool hasOption3(int channel, int step)
{
    // `step` counts from 0 and these rows from 1, so step 4 is looked up in row 5. A missing row
    // counts as 'N', and a zero or blank option means the same.
    const auto &rows = base::procRows(channel).legacy;
    const char option = rows.has(step + 1) ? rows[step + 1].Option3 : 'N';
    return option != 0 && option != ' ' && option != 'N' && option != 'n';
}

} // namespace

WaveformBlock compileChannelBlock(int channel, const QString &name, int step, BlockRequest request)
{
    const base::ProfileBracket bracket(CompileSlot);
    const CompileTarget target = compileTarget(channel);
    // From here on the fields that depend on the channel are overwritten, whatever the caller has
    // put there. Its number and offset are kept.
    request.path = playedWaveformPath(channel, name);
    request.Option3 = hasOption3(channel, step);
    request.endsAtMarker = link::IsSecondGenBoard(channel);
    request.endsAtZeroAmps = target.isSystem(5) && channel == 0 && target.isCombined;
    return compileBlock(target, request);
}

bool sendBlock(int channel, const WaveformBlock &block)
{
    WaveFormData &waveform = waveFormData(channel);
    const int half = halfOf(block.number);
    // Block 3 fills positions 0 to 59 and block 4 positions 60 to 119. The ring keeps the new
    // levels even if the board doesn't answer; another try overwrites the same half.
    std::ranges::copy(block.levels, waveform.ring.begin() + half * levelsPerBlock);
    waveform.EndOfBlockERs[half] = block.records.back();

    HalfImage image{.records = block.records};
    // The limits are worked out from the ring, so the new levels must be in it by now. The ring
    // itself keeps the levels as compiled; only the image for the board gets the limited steps.
    const RingSteps steps = limitedSteps(waveform, compileTarget(channel));
    std::copy_n(steps.begin() + half * levelsPerBlock, levelsPerBlock, image.steps.begin());
    const Delivery delivery = [&] {
        const base::ProfileBracket bracket(SendSlot);
        return sendHalf(channel, block.number, image);
    }();
    link::SendChannelCommand120(channel, 0);
    if (delivery == Delivery::Unanswered)
        return false;

    // This is also reached when the board has answered but doesn't hold the block. Callers can
    // thus tell that case from silence: the result is false in both, but BlockNum has moved on
    // only here.
    waveform.BlockNum = block.number;
    waveform.ThisPtr = block.nextOffset;
    waveform.usedUp = block.AtEnd;
    return delivery == Delivery::Held;
}

bool DownloadWaveformToChannel(int channel)
{
    const base::ProfileBracket bracket(LoadSlot);
    WaveFormData &waveform = waveFormData(channel);
    // Behind the last level there is nothing to compile or send, but the number still counts on,
    // so that the halves keep alternating. The number in the stored position stays that of the
    // last real block.
    if (waveform.usedUp) {
        ++waveform.BlockNum;
        link::SendChannelCommand120(channel, 0);
        return true;
    }
    const records::VBPositionData &position = base::shared().positions[channel];
    const WaveformBlock block =
        compileChannelBlock(channel, platform::trimmedText(position.ProcName), position.WFReturnStep,
                            {.number = waveform.BlockNum + 1, .offset = waveform.ThisPtr});
    // BlockNum and ThisPtr are still those of the block before, so this one remains the next to
    // load.
    if (block.isUnreadable) {
        suspendUnreadable(channel, *block.refused);
        return true;
    }
    // If the program ends now, the channel still plays the block before.
    setNewestBlock(channel, block.number);
    base::storePosition(channel);
    // With an unchanged BlockNum the board was silent and the block is simply tried again later.
    // With the new number it answered without holding the levels, and playing on would bring old
    // ones.
    if (!sendBlock(channel, block) && waveform.BlockNum == block.number) {
        suspendWaveform(channel, {.sentence = "The board did not take the next levels of the waveform."});
        return true; // should it miss the stop, a marker must hold it
    }
    if (waveform.BlockNum == block.number) {
        // All 120 positions are added to the present test time, even levels of the other half that
        // are already played, so this is an upper bound. With levels of 10 ticks at test time 1000
        // it is 2200.
        qint64 &end = waveform.levelsLastUntil.emplace(qint64(base::shared().status[channel].test_time));
        for (const RingLevel &level : waveform.ring)
            end += level.duration;
    }
    if (block.refused)
        reportRefusedLevel(channel, *block.refused);
    return block.AtEnd;
}

void reportRefusedLevel(int channel, const Refusal &refusal)
{
    const Refusal whole = refusal.followedBy(cannotPlayEvent);
    for (const int event : whole.events) {
        reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                     .SysEventID = event,
                                     .UserID = refusal.name,
                                     .P1 = refusal.step,
                                     .P2 = refusal.detail,
                                     .WinErrorStr = event == cannotPlayEvent ? refusal.sentence : QString()});
    }
}

// Leaves the ring, BlockNum and ThisPtr as they are, so what was due before the stop can still be
// told from them.
void suspendWaveform(int channel, const Refusal &refusal)
{
    link::stopChannel(channel, link::Until::NextStart);
    link::keepStanding(channel);
    reportRefusedLevel(channel, refusal);
}

} // namespace engine::start
