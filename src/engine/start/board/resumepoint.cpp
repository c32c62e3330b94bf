#include "engine/start/board/resumepoint.h"

#include "engine/base/neighbours/exec.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/events.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/resume.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/texts/numbers.h"
#include "platform/time/clock.h"
#include "platform/time/elapsed.h"
#include "records/channel.h"
#include "records/devices/fra.h"
#include "records/position.h"
#include "records/positionext.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using link::Mode;

enum Event : int { WaveformExitLost = 182, WaveformExitRecovered = 183 };

constexpr int waveformExitStep = MarkerStep::Finished - 1;

bool isStarting(int channel)
{
    return shared().positions[channel].Stat == ChannelState::Starting;
}

Mode modeOf(const chInfoType &status)
{
    return Mode(status.RF1 & modeCodeMask);
}

chInfoType laterOf(int channel, const chInfoType &recorded, chInfoType present)
{
    if (present.test_time <= recorded.test_time || isStarting(channel))
        return recorded;
    if (modeOf(recorded) >= Mode::Problem)
        present.RF1 = u8((present.RF1 & ~modeCodeMask) | u8(modeOf(recorded)));
    return present;
}

// A pulse board that is stopped in a pulse reports the step of its second level.
Result<void> goBackToFirstLevel(int channel, PlacedRecord &last)
{
    constexpr u8 inSecondLevel = 1; // of Flags1
    chInfoType &point = last.record.chInfo;
    if (modeOf(point) != Mode::Suspended || !(point.Flags1 & inSecondLevel) || point.Step == 0
        || !link::isOneOf(link::boardOf(channel).brdType, 3, 4))
        return {};
    --point.Step;
    return DataFile::ofChannel(channel, DataFile::Mode::Update).and_then([&](DataFile &&file) {
        return file.writeStatus(last);
    });
}

// The time since `point`. If that is a later status than the record, its clock has gone on, also where it was
// sent to a reset board.
quint32 msSince(int channel, const chInfoType &point, DateTime recorded, u64 recordedTime)
{
    const double secondsLater = double(point.test_time - recordedTime) * link::ChannelTickSeconds(channel);
    return platform::roundTo<quint32>(double(platform::msSince(recorded)) - secondsLater * 1000).value_or(0);
}

// A resistor across the cell went on discharging it while the channel stood still.
void addParallelDischarge(int channel, chInfoType &point, DateTime recorded, u64 recordedTime)
{
    VBPositionDataExt &extension = shared().positionExts[channel];
    if (!link::hasParallelResistor(channel) || point.Step < 2 || point.Rec_Number <= 0)
        return;
    const quint32 elapsedMs = msSince(channel, point, recorded, recordedTime);
    const quint32 shownUntil = point.test_time > recordedTime ? link::parallelRIsShownUntil(channel) : 0;
    link::clearParallelRSums(channel);
    extension.ParallelR_LastT = shownUntil != 0 ? shownUntil : platform::tick32() - elapsedMs;
    extension.ParallelR_LastV = point.voltage;
    link::IntegrateParallelR();

    const ChargeAndEnergy lost = link::parallelRSums(channel);
    link::clearParallelRSums(channel); // or statuses from during the transfer would count it twice
    if (runsWaveform(channel) && !isStarting(channel)) {
        restoreWaveformSums(channel, point); // statuses since then have added some of it
        setCounters(point, countersOf(point) - link::countedByWaveform(channel, lost));
        WaveFormData &waveform = waveFormData(channel);
        waveform.Last = countersOf(point);
        waveform.Dis = waveform.Dis + lost;
    } else {
        setCounters(point, countersOf(point) + lost);
    }
    if (const double tick = link::ChannelTickSeconds(channel); tick > 0) {
        const u64 ticks = platform::roundTo<u64>(elapsedMs / 1000.0 / tick).value_or(0);
        point.test_time += ticks;
        point.step_time += ticks;
    }
}

void enterWaveform(int channel, chInfoType &point)
{
    if (isStarting(channel)) {
        point.step_time = 0;
        setCounters(point, {});
    }
    // The last record may be from before the waveform began.
    setCounters(point, withZeroPoint(countersOf(point)));
    WaveFormData &waveform = waveFormData(channel);
    waveform.resumedAt = qint64(point.test_time);
    waveform.levelHasBegun = false;
    waveform.levelBegin = qint64(point.step_time) - waveform.levelPlayed;
    point.Step = u8(waveform.LastStep);
}

// For a channel that stands between the last level of a waveform and the step behind it, or before the first
// level, since the program ended there.
Result<void> recoverWaveformExit(int channel, chInfoType &point, int recordedStep, const chInfoType &present)
{
    const auto &rows = base::procRows(channel).legacy;
    const bool isRecordedAtExit = recordedStep == waveformExitStep && rows.count() <= waveformExitStep;
    if (isRecordedAtExit)
        recordedStep = shared().positions[channel].WFReturnStep;
    const bool isBehindWaveform =
        rows.has(recordedStep + 1) && stepKindOf(rows[recordedStep + 1]) == StepKind::Waveform;
    if (isRecordedAtExit && !isBehindWaveform) {
        reportChannelEvent(channel, WaveformExitLost);
        return failure(
            QString("Channel %1 can't go on behind its waveform. Reset it.").arg(base::shownNumber(channel)));
    }
    if (point.Step != waveformExitStep || !isBehindWaveform)
        return {};

    const StepParam &row = rows[recordedStep + 1];
    point.Step = u8(stepBehindMarker(channel) - 1);
    point.step_time = keepsStepTime(row) ? present.step_time : 0;
    setCounters(point, keepsCounters(row) ? withoutZeroPoint(countersOf(present)) : ChargeAndEnergy{});
    showSums(point, {}, {});
    reportChannelEvent(channel, WaveformExitRecovered);
    return {};
}

} // namespace

Result<chInfoType> resumePoint(int channel, PlacedRecord last, const chInfoType &present)
{
    chInfoType &point = last.record.chInfo;
    const int recordedStep = point.Step;
    const u64 recordedTime = point.test_time;
    point = laterOf(channel, point, present);
    if (const Result<void> written = goBackToFirstLevel(channel, last); !written)
        return failure(written.error());
    if (isStarting(channel) && point.Step == 0 && shared().positions[channel].SubLvl == 0)
        neighbours::exec().ClearProcData(channel);
    addParallelDischarge(channel, point, last.record.dt, recordedTime);
    const bool inWaveform = runsWaveform(channel);
    if (inWaveform)
        enterWaveform(channel, point);
    if (link::hasWideBoards())
        point.HiChByte = u8(channel >> 8);
    point.RF1 &= ~hasExtensionBit; // the file's own note
    if (point.Flags1 == impedanceRecord)
        point.aux_data = {}; // the board's next record would repeat the last point of the spectrum
    const auto recovered =
        inWaveform ? Result<void>() : recoverWaveformExit(channel, point, recordedStep, present);
    return recovered.map([&] { return point; });
}

} // namespace engine::start
