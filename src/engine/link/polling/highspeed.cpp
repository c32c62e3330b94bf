/*
 * Turns blocks of raw current and voltage samples into records of the channel's data file, once it
 * is known at which data point their step began. Blocks queue by channel, in a pool whose limit
 * all channels share. A new block joins the end of its queue, and a recorded data point may set a
 * new origin; after either, the due blocks are written from the front. Writing a block carries the
 * origin's charge and energy on to the next, so the order of arrival must be kept.
 */
#include "engine/link/polling/highspeed.h"

#include "boards/logging.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/sections.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/layouts.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/stepparam.h"

#include <map>

namespace engine::link {
namespace {

using base::shared;
using records::THighSpeedDP;

enum ProfileSlot { AfterBlockSlot = 53, AfterDataPointSlot = 54 };
enum Reason : quint8 { StepBegun = 0, Report = 1 }; // in RF2

constexpr int storePlace = 1370;
constexpr int poolSize = 100; // blocks, of all channels together
constexpr int maxPairs = 244;
constexpr int noStep = -1;
constexpr qint64 staleDistance = 500;
constexpr qint64 firstSampleDistance = 2; // from a block's Rec_Number

// One pair as it lies in the block's Readings: 4 bytes, voltage first. Offsets and the length
// check rest on this layout.
struct Sample {
    quint16 voltage, current;
};

// The data point that a run of samples follows, with the counters carried on to the last sample written.
struct Origin {
    // The number of that data point. Writing samples moves only the two tick counters on; this
    // number and the times stay, and each sample adds its distance to them.
    qint64 StartRecNum = 0;
    quint64 test_time = 0, step_time = 0;
    quint64 Amp_Ticks = 0;
    unsigned __int128 Watt_Ticks = 0;
};

struct HighSpeedStatus {
    std::deque<THighSpeedDP> blocks;
    bool JustStarted = true;
    int CurrentMaxRateStep = noStep;
    Origin origin;
    std::optional<Origin> nextOrigin; // a loop or a resume has begun the same step again

    struct Recorded {
        int step;
        Origin last;
    };
    std::optional<Recorded> recordedBefore; // by the program's last run
};

struct Pool {
    std::map<int, HighSpeedStatus> channels;

    std::size_t blockCount() const
    {
        std::size_t count = 0;
        for (const auto &[channel, status] : channels)
            count += status.blocks.size();
        return count;
    }
};

constinit UnitOf<Pool> pool;

bool reportsAtMaxRate(int channel, int step)
{
    const auto &rows = base::procRows(channel).legacy;
    return rows.has(step + 1)
           && platform::fieldText(rows[step + 1].Report[0].SType)
                  == records::endTypeNames[records::EndKind::MaxRate];
}

// Whether the data point of that number was made after all of the block's samples.
bool endsBefore(const THighSpeedDP &block, qint64 recordNumber)
{
    // DPCount counts the step's samples up to the end of this block, so the sum is the number of
    // its last sample. With Rec_Number 100 and DPCount 500 that is 100 + 500 - 1 + 2 = 601: the
    // block ends before data point 602, but not before 601.
    return qint32(block.Rec_Number + block.DPCount - 1 + firstSampleDistance) < recordNumber;
}

void reportLateBlock(int channel)
{
    qCWarning(lcBoardLink) << "Channel" << base::shownNumber(channel)
                           << "sent samples of a step that has ended.";
}

Origin originAt(const auto &point)
{
    return {point.Rec_Number, quint64(point.test_time), quint64(point.step_time), quint64(point.amp_ticks),
            static_cast<unsigned __int128>(point.EXT_WATT_TICKS) << 64 | quint64(point.watt_ticks)};
}

// Finds the beginning of a block's step by the record numbers, when nothing else has told it.
void goOnFromRecord(HighSpeedStatus &run, const THighSpeedDP &block)
{
    const qint64 start = qint64(qint32(block.Rec_Number)) + 1;
    // The first block uses this up whether it fits or not, so that no later block can set the
    // origin back.
    const auto before = std::exchange(run.recordedBefore, std::nullopt);
    if (!before || before->step != block.Step || before->last.StartRecNum < start)
        return;
    // The last record lies this many samples into the step, so the times go back by as much, while
    // the tick counters go on from it. With Rec_Number 100 and a last record 357, start is 101 and
    // samples is 256; a sample with 256 before it then gets the last record's time plus 1.
    const auto samples = quint64(before->last.StartRecNum - start);
    run.origin = before->last;
    run.origin.StartRecNum = start;
    run.origin.test_time -= samples;
    run.origin.step_time -= samples;
    run.CurrentMaxRateStep = block.Step;
}

void noteStep(int channel, HighSpeedStatus &run)
{
    const records::VBchInfoType &point = shared().status[channel];
    // A mere report within the step that was recorded last doesn't tell where the step began, so
    // the recorded origin is kept for the first block. Other data points make it void.
    if (run.recordedBefore && run.recordedBefore->step == point.Step && point.RF2 != StepBegun)
        return;
    run.recordedBefore.reset();
    if (!reportsAtMaxRate(channel, point.Step)) {
        run.CurrentMaxRateStep = noStep;
        // Blocks from before the data point would take the room of other channels' blocks until the next
        // max-rate step, if one comes.
        if (std::erase_if(run.blocks, [&](const auto &block) { return endsBefore(block, point.Rec_Number); }))
            reportLateBlock(channel);
        return;
    }
    const Origin here = originAt(point);
    // A change of step sets the origin at once. When the same step begins again, blocks of the
    // pass before may still be queued and need the old counters, so the new origin has to wait.
    if (std::exchange(run.CurrentMaxRateStep, point.Step) != point.Step) {
        run.origin = here;
        run.nextOrigin.reset();
    } else if (point.RF2 == StepBegun) {
        run.nextOrigin = here;
    }
}

// Charge and energy count ticks, as the board's own counters do.
void WriteHighSpeedPoints(int channel, Origin &run, const THighSpeedDP &block)
{
    if (block.PairCount > maxPairs)
        return;
    records::dtType record{platform::now()};
    records::chInfoType &point = record.chInfo;
    records::PackStatusRecord(shared().status[channel], point);
    point.RF2 = Report;
    const double ratio = RangeRatio(channel, 4 - (point.MRBstate & 3), modeOf(shared().status[channel]));

    const records::TVBChParm &parameters = shared().chParms[channel];
    // With minV -2 and maxV 8, the codes 0 to 65535 span 10 V, and 0 V is 65535 * 2 / 10 = 13107.
    // A range that begins above 0 V gives 0.
    const double span = double(parameters.maxV) - parameters.minV;
    // The code of 0 V, as the board has it.
    const double zeroVolts = span > 0 ? std::nearbyint(std::max(0.0, -65535 * parameters.minV / span)) : 0;

    std::vector<records::dtType> points;
    points.reserve(block.PairCount);
    for (int pair = 0; pair < block.PairCount; ++pair) {
        const auto sample =
            platform::valueAt<Sample>(platform::bytesOf(block.Readings), pair * sizeof(Sample));
        // The step's samples before this one, those of earlier blocks included. With Rec_Number
        // 100, DPCount 500 and PairCount 244, the first pair has 256 before it and becomes record
        // 358.
        const quint64 samplesBefore = block.DPCount - block.PairCount + quint64(pair);
        run.Amp_Ticks += quint64(std::llrint(sample.current * ratio));
        // A voltage code below that of 0 V makes the product negative. Converted to unsigned it
        // wraps around, so that adding it lowers the sum by the right amount.
        run.Watt_Ticks += static_cast<unsigned __int128>(
            std::llrint(double(sample.current) * (sample.voltage - zeroVolts) * ratio));
        point.Rec_Number = qint32(block.Rec_Number + samplesBefore + firstSampleDistance);
        point.test_time = run.test_time + samplesBefore + 1;
        point.step_time = run.step_time + samplesBefore + 1;
        point.current = sample.current;
        point.voltage = sample.voltage;
        point.amp_ticks = qint64(run.Amp_Ticks);
        point.watt_ticks = quint64(run.Watt_Ticks);
        point.EXT_WATT_TICKS = quint16(run.Watt_Ticks >> 64);
        points.push_back(record);
    }
    const QByteArray sections = takeExtraSections(channel);
    stopIfFileIsTooLarge(channel, base::WriteDataRecord(channel, points, {extraSectionsType, sections}));
}

void writeDueBlocks(int channel, HighSpeedStatus &run)
{
    while (run.CurrentMaxRateStep != noStep && !run.blocks.empty()) {
        const THighSpeedDP block = run.blocks.front();
        const qint64 number = qint32(block.Rec_Number);
        // In a loop the step's number doesn't tell this pass from the one before.
        const bool isOfThisStep =
            block.Step == run.CurrentMaxRateStep && !endsBefore(block, run.origin.StartRecNum);
        // The next pass takes over with its first block, not with its data point. With nextOrigin
        // at 700, a block numbered 698 or more switches to it; a lower one still belongs to the
        // old origin.
        if (isOfThisStep && run.nextOrigin && number > run.origin.StartRecNum
            && number >= run.nextOrigin->StartRecNum - firstSampleDistance)
            run.origin = *std::exchange(run.nextOrigin, std::nullopt);
        // A block too far ahead waits for a data point that is yet to be recorded, and holds up
        // those behind it. With the origin at 101, a block of this step is written at number 100
        // and waits at 104; one of another step waits from 101 on and is late at 100.
        const bool isStillToCome = isOfThisStep ? number > run.origin.StartRecNum + firstSampleDistance
                                                : number >= run.origin.StartRecNum;
        if (isStillToCome)
            return;
        run.blocks.pop_front();
        if (isOfThisStep)
            WriteHighSpeedPoints(channel, run.origin, block);
        else
            reportLateBlock(channel);
    }
}

void store(int channel, const THighSpeedDP &block)
{
    HighSpeedStatus &run = pool->channels[channel];
    // Until a channel has had its first block accepted, one numbered more than 500 past its status
    // is ignored. With the status at 1000, 1500 is taken and 1501 is not; JustStarted stays set,
    // so the next block is tested too.
    if (run.blocks.empty() && run.JustStarted
        && qint32(block.Rec_Number) > shared().status[channel].Rec_Number + staleDistance)
        return;
    run.JustStarted = false;
    goOnFromRecord(run, block);
    // The blocks that other channels hold back must not cost this one a block that can be written at once.
    run.blocks.push_back(block);
    const base::ProfileBracket bracket(AfterBlockSlot);
    writeDueBlocks(channel, run);
    if (!run.blocks.empty() && pool->blockCount() > poolSize) {
        run.blocks.pop_back();
        qCWarning(lcBoardLink) << "No room for the high-speed samples of channel"
                               << base::shownNumber(channel);
    }
}

} // namespace

Unit &highSpeedUnit()
{
    return pool;
}

void StoreHighSpeedBlock(int channel)
{
    base::guarded(storePlace, [&]() -> Result<void> {
        const auto block = lastReplyAs<THighSpeedDP>();
        const auto needed =
            offsetof(THighSpeedDP, Readings) + std::min<int>(block.PairCount, maxPairs) * sizeof(Sample);
        if (std::size_t(transport().lastReply().size()) < needed)
            return failure(
                QString("Channel %1 sent an incomplete block of samples.").arg(base::shownNumber(channel)));
        if (block.PairCount != 0 && block.DPCount != 0)
            store(channel, block);
        return {};
    });
}

void FlushHighSpeedDPBuffer(int channel)
{
    const base::ProfileBracket bracket(AfterDataPointSlot);
    HighSpeedStatus &run = pool->channels[channel];
    // Reads the data point from the shared status, which must hold it by now. It has to come
    // before the writing, or blocks that waited for this data point would stay queued.
    noteStep(channel, run);
    writeDueBlocks(channel, run);
}

void ClearChannelTableEntry(int channel)
{
    pool->channels.erase(channel);
}

void takeUpSamples(int channel, const records::chInfoType &last)
{
    if (reportsAtMaxRate(channel, last.Step))
        pool->channels[channel].recordedBefore = {last.Step, originAt(last)};
}

} // namespace engine::link
