#include "engine/start/waveform/resume.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/markers.h"
#include "engine/start/waveform/transfer.h"
#include "engine/start/waveform/waveformdata.h"
#include "engine/start/waveform/waveformfile.h"
#include "formats/waveform/levelline.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// The level to go on with.
struct ResumePoint {
    qint64 level = 0; // from 0; the number of levels in the file when it is played out
    qint64 blockOffset = 0;
    qint64 played = 0; // ticks of it
};

QString waveformName(int channel)
{
    return platform::trimmedText(shared().positions[channel].ProcName);
}

// How many levels are over or begun.
struct Progress {
    static constexpr qint64 all = std::numeric_limits<qint64>::max();

    qint64 least = 0;
    qint64 most = all;
    qint64 played = 0; // ticks of the last one, if they are known

    bool isExact() const { return least == most; }
};

qint64 playedOfLevel(int channel)
{
    const WaveFormData &waveform = waveFormData(channel);
    if (waveform.BlockNum == 0)
        return base::runningStep(channel).visit.levelPlayed;
    // A level of which the board has told only once has begun, and is not over.
    const bool hasJustBegun = waveform.levelHasBegun && waveform.levelBegin;
    return std::max<qint64>(waveform.levelPlayed, hasJustBegun);
}

// The board plays the newest block or, in the other half of the ring, the one before.
Progress progressOf(int channel)
{
    if (base::runningStep(channel).forcedTo != 0) // it leaves the waveform, and plays no more of it
        return {.least = Progress::all};
    const WaveFormData &waveform = waveFormData(channel);
    const qint64 newest = newestBlock(channel);
    const int step = waveform.LastStep;
    if (newest == 0)
        return {};
    if (hasRunOut(channel))
        return {newest * levelsPerBlock, newest * levelsPerBlock};
    if (step < 0)
        return {(newest - 2) * levelsPerBlock, newest * levelsPerBlock};
    if (step + 1 == MarkerStep::Finished)
        return hasPlayed(channel) ? Progress{.least = Progress::all} : Progress{.most = 0};
    const bool isAtMarker = step >= ringSize;
    const int half = isAtMarker ? step + 1 - MarkerStep::AfterFirstHalf : step / levelsPerBlock;
    const qint64 played = isAtMarker ? 0 : playedOfLevel(channel);
    const bool hasBegun = waveform.levelHasBegun || played > 0;
    const int begun = isAtMarker ? levelsPerBlock : step % levelsPerBlock + hasBegun;
    const qint64 blocksBefore = newest - (halfOf(quint32(newest)) == half ? 1 : 2);
    const qint64 levels = blocksBefore * levelsPerBlock + begun;
    return {levels, levels, played};
}

// Finds the next level to play, or the one that has begun if at least a second of it is left.
Result<ResumePoint> findLevelAfter(const QString &path, Progress progress, double seconds, double tick)
{
    constexpr double leastRest = 1;
    Result<LevelReader> reader = LevelReader::open(path, 0);
    if (!reader)
        return failure(reader.error());
    ResumePoint point;
    double elapsed = 0;
    while (!reader->atEnd()
           && (point.level < progress.least || (point.level < progress.most && elapsed < seconds))) {
        const Result<std::string_view> line = reader->next();
        if (!line)
            return failure(line.error());
        const double duration = formats::levelDuration(formats::splitLevelLine(*line).Duration);
        if (progress.played > 0 && point.level + 1 == progress.least
            && duration - double(progress.played) * tick >= leastRest) {
            point.played = progress.played;
            return point;
        }
        elapsed += duration;
        if (++point.level % levelsPerBlock == 0)
            point.blockOffset = reader->offset();
    }
    return point;
}

// The channel waits on the waveform's step before the first level begins.
double secondsPlayed(int channel, const DataFile &file, const chInfoType &last)
{
    const auto belongsToWaveform = [](const dtType &record) {
        return !(record.chInfo.RF1 & extensionChunkBit) && hasZeroPoint(countersOf(record.chInfo));
    };
    if (!hasZeroPoint(countersOf(last)))
        return 0;
    // A waveform that was called like a subroutine has a section of its own.
    const Result<FileSection> section = file.currentSection();
    qint64 offset =
        std::max<qint64>(shared().positions[channel].WFStartPtr, section ? section->firstRecord() : 0);
    Result<dtType> first = file.file().recordAt<dtType>(offset);
    while (first && !belongsToWaveform(*first))
        first = file.file().recordAt<dtType>(offset += recordSize);
    const auto ticks = qint64(last.step_time - (first ? first->chInfo.step_time : 0));
    // Half a tick less: a record at the very end of a level must not count the next one as begun.
    return (double(ticks) - 0.5) * link::ChannelTickSeconds(channel);
}

Result<ResumePoint> RestoreWaveformPosition(int channel)
{
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        return file.lastRecord().and_then([&](const PlacedRecord &record) {
            const chInfoType &last = record.record.chInfo;
            const Progress progress = progressOf(channel);
            const double seconds = progress.isExact() ? 0 : secondsPlayed(channel, file, last);
            const Result<ResumePoint> point =
                findLevelAfter(playedWaveformPath(channel, waveformName(channel)), progress, seconds,
                               link::exactTickSeconds(channel));
            if (point)
                restoreWaveformSums(channel, last);
            return point;
        });
    });
}

void shorten(WaveformBlock &block, qint64 level, qint64 ticks)
{
    const auto index = std::size_t(level % levelsPerBlock);
    block.records[index][0].Value -= ticks;
    block.levels[index].duration -= ticks;
}

Result<void> loadFrom(int channel, ResumePoint point)
{
    WaveformBlock block =
        compileChannelBlock(channel, waveformName(channel), shared().positions[channel].WFReturnStep,
                            {.number = quint32(point.level / levelsPerBlock + 1),
                             .offset = point.blockOffset,
                             .leastLevels = int(point.level % levelsPerBlock) + 1});
    if (block.refused) {
        reportRefusedLevel(channel, *block.refused);
        return failure(
            QString("The waveform of channel %1 can't be played.").arg(base::shownNumber(channel)));
    }

    shorten(block, point.level, point.played);
    neighbours::exec().refreshWaveformLimits(channel);
    WaveFormData &waveform = waveFormData(channel);
    waveform.BlockNum = 0; // no refill until the block is there
    waveform.StepInWF = -1;
    waveform.TerminationCount = 0;
    waveform.levelsLastUntil.reset();
    waveform.LeaveStep = false;
    waveform.LastLeaveTestTime = 0;
    if (!PrepareWaveformMarkers(channel) || !sendBlock(channel, block))
        return failure(
            QString("The waveform of channel %1 did not reach its board.").arg(base::shownNumber(channel)));
    setNewestBlock(channel, block.number);
    base::storePosition(channel);
    waveform.LastStep = int(point.level % ringSize);
    waveform.levelPlayed = point.played;
    return {};
}

} // namespace

void restoreWaveformSums(int channel, const chInfoType &last)
{
    WaveFormData &waveform = waveFormData(channel);
    waveform.Last = countersOf(last); // after a reset the board's own are 0
    waveform.Chg = waveform.Dis = {};
    if (hasZeroPoint(waveform.Last)) {
        waveform.Chg = {qint64(last.hc_amp_ticks), {last.hc_watt_ticks, last.EXT_HC_WATT_TICKS}};
        waveform.Dis = {qint64(last.Lhc_amp_ticks), {last.Lhc_watt_ticks, last.EXT_LAST_HC_WATT}};
    }
    showSums(shared().status[channel], waveform.Chg, waveform.Dis);
}

Result<void> reloadWaveform(int channel)
{
    if (shared().positions[channel].Stat != ChannelState::Starting)
        return RestoreWaveformPosition(channel).and_then(
            [&](ResumePoint point) { return loadFrom(channel, point); });
    WaveFormData &waveform = waveFormData(channel);
    waveform.Last = waveform.Chg = waveform.Dis = {};
    return loadFrom(channel, {});
}

} // namespace engine::start
