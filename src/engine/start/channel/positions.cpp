#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/shellstatus.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/highspeed.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/vocabulary.h"
#include "engine/start/channel/forcestep.h"
#include "engine/start/channel/latetests.h"
#include "engine/start/channel/reset.h"
#include "engine/start/channel/takeup.h"
#include "engine/start/events.h"
#include "engine/start/files/storedprocedure.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/resume.h"
#include "engine/start/waveform/waveformdata.h"
#include "formats/datafile/modecodes.h"
#include "records/devices/fra.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/samevisit.h"

#include <QScopedValueRollback>

namespace engine::start {
namespace {

void takeLatestStatus(int channel, const records::chInfoType &recorded, const records::chInfoType &published)
{
    records::VBchInfoType &status = base::shared().status[channel];
    if (status.Rec_Number < recorded.Rec_Number)
        records::UnpackStatusRecord(status, recorded);
    if (recorded.Flags1 == records::impedanceRecord)
        status.aux_data = {}; // or the next record would repeat the last point of the spectrum
    if (qint64(published.test_time) > status.test_time)
        records::UnpackStatusRecord(status, published);
}

bool isOfLook(const records::RunningStep &look, const auto &record)
{
    return record.Step == look.Step
           && (look.visit.cycle == 0 || (record.cycle & link::cycleMask) + 1 == look.visit.cycle);
}

void enterCycle(records::VBchInfoType &status, int fromOne)
{
    if (fromOne > 0)
        status.cycle = fromOne - 1;
}

void enterLoopCounts(records::VBchInfoType &status, const records::RunningStep::Visit &visit)
{
    for (std::size_t loop = 0; loop < visit.loopCounts.size(); ++loop) {
        if (visit.loopCounts[loop] > 0)
            status.loopcount[loop] = qint16(visit.loopCounts[loop] - 1);
    }
}

// The last record tells what the step before this one has counted.
void beginCounters(int channel, records::VBchInfoType &status, int step)
{
    const auto &rows = base::procRows(channel).legacy;
    if (rows.has(step + 1))
        setCounters(status, keepsCounters(rows[step + 1]) ? formats::withoutZeroPoint(countersOf(status))
                                                          : ChargeAndEnergy{});
}

void enterLook(records::VBchInfoType &status, const records::RunningStep &look)
{
    status.Step = look.Step;
    status.test_time = look.test_time;
    status.step_time = look.step_time;
    enterCycle(status, look.visit.cycle);
}

// Not every step records its begin. One that has recorded nothing yet would pass for the step before it.
void takeUpStep(int channel)
{
    records::VBchInfoType &status = base::shared().status[channel];
    const records::RunningStep &known = base::runningStep(channel);
    const bool beganInLastTick = known.test_time == status.test_time && formats::endsStep(status.RF2);
    if (known.test_time > status.test_time || beganInLastTick) {
        const bool isOther = known.test_time > status.test_time || known.Step != status.Step
                             || known.step_time < status.step_time;
        if (isOther) // it has gone where it asked to
            status.GOTO_byte1 = 0;
        if (!isSameVisit(status, known) && !runsWaveform(channel))
            beginCounters(channel, status, known.Step);
        enterLook(status, known);
        enterLoopCounts(status, known.visit);
    }
    // The channel is in front of a waveform's first level, or behind its last one.
    if (status.Step == MarkerStep::Finished - 1
        && !base::procRows(channel).legacy.has(MarkerStep::Finished)) {
        status.Step = quint8(base::shared().positions[channel].WFReturnStep);
        status.step_time = 0; // from here a resume goes on in it
    }
}

// For a step that the last run of the program gave to the board, and did not look at any more.
void takeUpGivenStep(int channel)
{
    const int step = base::runningStep(channel).givenStep - 1;
    const auto &rows = base::procRows(channel).legacy;
    if (step < 0 || !rows.has(step + 1))
        return;
    records::VBchInfoType &status = base::shared().status[channel];
    status.Step = quint8(step);
    enterCycle(status, base::runningStep(channel).visit.givenCycle);
    enterLoopCounts(status, base::runningStep(channel).visit);
    status.GOTO_byte1 = 0;
    if (!keepsStepTime(rows[step + 1]))
        status.step_time = 0;
    beginCounters(channel, status, step);
}

// Only with several full scales does it matter in which of them the last charge was counted.
bool hasSeveralScales(int channel)
{
    const records::TVBChParm &limits = base::shared().chParms[channel];
    const records::TVBExtParam &external = base::shared().extParams[channel];
    return limits.chg.Imax != limits.dis.Imax || external.ECCmax != 0 || external.ELCmax != 0;
}

// A channel in direct mode has lost its client and its watchdog with the last run of the program.
void stopDirectMode(int channel)
{
    if (!(base::shared().positions[channel].PendingFlags & records::directModeFlag)
        || !link::runsOrWillRun(channel))
        return;
    link::stopChannel(channel, link::Until::Resumed);
    base::ShowSafeMessage(QString("Channel %1 was in direct mode when the program ended without a shutdown. "
                                  "It is being stopped.")
                              .arg(base::shownNumber(channel)));
}

// If the last run of the program ended in the middle of a reset, the board may still have the test.
void finishReset(int channel)
{
    if (base::shared().positions[channel].Stat != records::ChannelState::Reset)
        return;
    putTestAway(channel, {.keepsPolling = false}); // the tests aren't taken up yet
    link::terminateTest(channel, link::Afterwards::Available);
}

// A channel that has not begun its step has been loaded at most. A running one may have recorded nothing yet.
bool hasBegunStep(int channel, const DataFile &file)
{
    using enum records::ChannelState;
    const records::RunningStep &known = base::runningStep(channel);
    const bool isUnderWay =
        !link::isOneOf(base::shared().positions[channel].Stat, Start, Starting, Suspended, ShutDown);
    return !known.hasYetToBegin && (isUnderWay || known.test_time > 0 || file.hasRecordOfProcedure());
}

// The last record of the step that was looked at; nothing when it has recorded nothing since.
std::optional<records::chInfoType> lastRecordOf(const records::RunningStep &look, const DataFile &file)
{
    const Result<FileSection> section = file.currentSection();
    if (!section)
        return std::nullopt;
    const auto recordBefore = [&](qint64 end) { return file.lastRecordBetween(section->firstRecord(), end); };
    Result<PlacedRecord> placed = file.endOf(*section).and_then(recordBefore);
    while (placed && qint64(placed->record.chInfo.test_time) >= look.test_time) {
        if (isOfLook(look, placed->record.chInfo))
            return placed->record.chInfo;
        placed = recordBefore(placed->offset);
    }
    return std::nullopt;
}

// Shows step execution the values of that look: by them the step is to be left.
void noteLook(int channel, const records::RunningStep &look, const DataFile &file)
{
    records::VBchInfoType &status = base::shared().status[channel];
    const QScopedValueRollback latest(status);
    enterLook(status, look);
    if (const auto recorded = lastRecordOf(look, file))
        records::UnpackStatusRecord(status, *recorded);
    neighbours::exec().noteTestTakenUp(channel);
}

// The last record may tell of a step that the last run of the program had not looked at yet. The one before
// it comes first.
void noteLastLook(int channel, const DataFile &file)
{
    const records::RunningStep &known = base::runningStep(channel);
    if (known.test_time > 0 && !isOfLook(known, base::shared().status[channel]))
        noteLook(channel, known, file);
    else
        neighbours::exec().noteTestTakenUp(channel);
}

// The last run of the program had yet to look at the subroutine, and to leave the step that led to its call.
void noteCallingStep(int channel)
{
    const records::RunningStep &known = base::runningStep(channel);
    const records::CallingStep &calling = known.procedure.calling;
    records::VBPositionData &position = base::shared().positions[channel];
    if (!known.hasYetToBegin || calling.step == 0 || !(position.StSubFlag & records::leftForCallFlag))
        return;
    const QScopedValueRollback caller(position.HdrPtr, calling.HdrPtr);
    const Result<DataFile> file =
        base::LoadProcFromActiveFile(channel).and_then([&] { return DataFile::ofChannel(channel); });
    if (file)
        noteLook(channel, {.Step = quint8(calling.step - 1), .test_time = calling.test_time}, *file);
}

} // namespace

void takeUpMode(int channel)
{
    using enum records::ChannelState;
    records::VBchInfoType &status = base::shared().status[channel];
    const records::ChannelState state = base::shared().positions[channel].Stat;
    const link::Mode recorded = link::modeOf(status);
    const bool stands = link::isOneOf(recorded, link::Mode::Suspended, link::Mode::Problem);
    const bool wasRunning = link::runs(recorded) && !link::mustStand(channel);
    const auto enter = [&](link::Mode mode) {
        status.RF1 = quint8((status.RF1 & ~records::modeCodeMask) | quint8(mode));
    };
    if (state == Active && (recorded == link::Mode::Idle || (stands && !link::mustStand(channel))))
        enter(link::Mode::Rest);
    else if (state == Problem && (recorded == link::Mode::Idle || wasRunning)) // as behind a board's reset
        enter(link::Mode::Problem);
    else if (link::isOneOf(state, Suspended, ShutDown, PowerFail) && wasRunning)
        enter(link::Mode::Suspended);
}

Result<void> takeUpTest(int channel, const records::chInfoType &published)
{
    if (base::ActiveDataFileMask(channel).isEmpty())
        return {};
    noteCallingStep(channel); // first, since it needs the caller's rows
    const Result<DataFile> file =
        base::LoadProcFromActiveFile(channel).and_then([&] { return DataFile::ofChannel(channel); });
    return file.and_then(&DataFile::lastRecord)
        .and_then([&](const PlacedRecord &last) {
            waveFormData(channel).JustRecovered = true; // or a wait for its chamber would hide its step
            takeLatestStatus(channel, last.record.chInfo, published);
            takeUpStep(channel);
            takeUpMode(channel);
            if (hasBegunStep(channel, *file))
                noteLastLook(channel, *file);
            takeUpGivenStep(channel);
            if (hasSeveralScales(channel))
                base::shared().status[channel].LastFlow =
                    quint8(file->lastFlow().value_or(records::Mode::Idle));
            if (runsWaveform(channel)) // its board may be playing on
                restoreWaveformSums(channel, last.record.chInfo);
            link::takeUpSamples(channel, last.record.chInfo);
            return readStoredProcedure(channel);
        })
        .and_then([&](const StoredProcedure &procedure) {
            storeCompiledProcedure(channel, procedure);
            noteEndsOnBoard(channel);
            return takeUpEmlpProfile(channel);
        });
}

extern "C" void InitChanStatDLL()
{
    base::guarded(Place::InitChanStatDLL, [] {
        base::guarded(Place::InitChanStatDLL, base::LoadVoltDivSpec);
        base::SetChannelCount(0);
        // One damaged file must not leave the tests behind it unwatched.
        for (int channel = 0; channel < base::channelCount(); ++channel)
            base::guarded(Place::InitChanStatDLL, [&] {
                stopDirectMode(channel);
                finishReset(channel);
                return takeUpTest(channel, link::sharedChannelStatus(channel));
            });
        awaitLateTests();
        link::forgetAlarmInputs();
        neighbours::instruments().IntializeSuspendStatus();
        takeUpInterruptedStarts();
    });
}

} // namespace engine::start
