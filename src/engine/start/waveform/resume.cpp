#include "engine/start/waveform/resume.h"

#include "engine/base/state/shared.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/files/readback.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/markers.h"
#include "engine/start/waveform/transfer.h"
#include "engine/start/waveform/waveformdata.h"
#include "engine/start/waveform/waveformfile.h"
#include "formats/waveform/levelline.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// The level to go on with.
struct ResumePoint {
    qint64 level = 0; // from 0; the number of levels in the file when it is played out
    qint64 blockOffset = 0;
};

QString waveformName(int channel)
{
    return platform::trimmedText(shared().positions[channel].ProcName);
}

Result<ResumePoint> findLevelAfter(const QString &path, double seconds)
{
    Result<LevelReader> reader = LevelReader::open(path, 0);
    if (!reader)
        return failure(reader.error());
    ResumePoint point;
    for (double elapsed = 0; elapsed < seconds && !reader->atEnd();) {
        const Result<std::string_view> line = reader->next();
        if (!line)
            return failure(line.error());
        elapsed += formats::levelDuration(formats::splitLevelLine(*line).Duration);
        if (++point.level % levelsPerBlock == 0)
            point.blockOffset = reader->offset();
    }
    return point;
}

void restoreSums(int channel, const chInfoType &last)
{
    WaveFormData &waveform = waveFormData(channel);
    VBchInfoType &status = shared().status[channel];
    waveform.Last = countersOf(last); // after a reset the board's own are 0
    waveform.Chg = waveform.Dis = {};
    if (hasZeroPoint(waveform.Last)) {
        waveform.Chg = {qint64(last.hc_amp_ticks), {last.hc_watt_ticks, last.EXT_HC_WATT_TICKS}};
        waveform.Dis = {qint64(last.Lhc_amp_ticks), {last.Lhc_watt_ticks, last.EXT_LAST_HC_WATT}};
    }
    showSums(status, waveform.Chg, waveform.Dis);
}

Result<ResumePoint> RestoreWaveformPosition(int channel)
{
    return ReadLastDataRecord(channel).and_then([&](const chInfoType &last) {
        // Half a tick less: a record at the very end of a level must not count the next one as begun.
        const double seconds = (double(last.step_time) - 0.5) * link::ChannelTickSeconds(channel);
        const Result<ResumePoint> point = findLevelAfter(waveformPath(waveformName(channel)), seconds);
        if (point)
            restoreSums(channel, last);
        return point;
    });
}

Result<void> loadFrom(int channel, ResumePoint point)
{
    const WaveformBlock block =
        compileChannelBlock(channel, waveformName(channel), shared().positions[channel].WFReturnStep,
                            {.number = quint32(point.level / levelsPerBlock + 1),
                             .offset = point.blockOffset,
                             .leastLevels = int(point.level % levelsPerBlock) + 1});
    if (block.refused) {
        reportRefusedLevel(channel, *block.refused);
        return failure(QString("The waveform of channel %1 can't be played.").arg(channel + 1));
    }

    WaveFormData &waveform = waveFormData(channel);
    waveform.BlockNum = 0; // no refill until the block is there
    waveform.LastStep = int(point.level % ringSize);
    waveform.StepInWF = -1;
    waveform.TerminationCount = 0;
    waveform.LeaveStep = false;
    waveform.LastLeaveTestTime = 0;
    if (!PrepareWaveformMarkers(channel) || !sendBlock(channel, block))
        return failure(QString("The waveform of channel %1 did not reach its board.").arg(channel + 1));
    return {};
}

} // namespace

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
