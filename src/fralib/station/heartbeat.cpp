/*
 * Runs the measurements from a timer: each tick asks every unit for news, and at longer intervals
 * Supervise decides whether to finish, recover or start something. A start takes two passes, first
 * Load and then Start, with FRAStartStep remembering which is due and Step1Time holding back the
 * next. FRAinProgress is set once Start succeeds and cleared by ResetFRA or Requeue. Both halves
 * share FRAStat, so Supervise acts on the state that earlier inquiries left there.
 */
#include "fralib/link/inquiry.h"
#include "fralib/station/engine.h"
#include "platform/messages.h"

namespace fralib {
namespace {

using records::FraMode;
using records::FraState;

constexpr int ticksBetweenSupervisions = 10;
constexpr double secondsPerDay = 86400;
constexpr double secondsBetweenStartSteps = 2, secondsAfterMeasurement = 3;
constexpr quint16 storeFCalTest = 31;
constexpr quint32 mostWaveformSamples = 2048;

// Laid straight over the raw answer, so the order and width of the fields must stay; unused keeps
// count at its offset.
struct WaveformDescription {
    quint32 rd_wave, unused, count;
    float frequency, interval;
};

bool askToStoreFCal()
{
    using platform::Button;
    return platform::ask({.text = "Do you want to store the F Cal?",
                          .severity = platform::Severity::Question,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

} // namespace

void TFRAEngine::HeartBeatTimerTimer()
{
    const int units = int(FRAStat.size());
    // The old value is compared, so the counter passes through 0 to 10 and every eleventh tick
    // supervises: about 1.1 s apart, longer while the link waits.
    if (Timer1S++ == ticksBetweenSupervisions) {
        Timer1S = 0;
        for (int unit = 0; unit < units; ++unit) {
            Supervise(unit);
            m_display.ShowUnitStatus(unit, FRAStat[unit]);
        }
    }
    for (int unit = 0; unit < units; ++unit) {
        const FraInquiry answer = inquire(m_link, unit, FRAStat[unit]);
        if (answer == FraInquiry::DataPoint)
            ProcessDataPoint(unit);
        else if (answer == FraInquiry::WantsSystem || answer == FraInquiry::WantsDownload)
            Requeue(unit);
        else if (answer == FraInquiry::WaveformReady && m_settings.MaintenanceMode)
            UploadWaveform(unit);
    }
}

void TFRAEngine::ProcessDataPoint(int FRANum)
{
    // A copy, so the choices below hold even if the status record changes during a call.
    const records::TFRA01_Recv point = FRAStat[FRANum].FRA01_Recv;
    if (point.Testermode == FraMode::BoardTest) {
        m_display.TestModeEvent(point);
    } else if (point.Testermode == FraMode::FCalibration) {
        m_display.FCalPoint(point);
    } else {
        StoreDataPoint(FRANum);
        if (point.Stat1 == FraState::Complete)
            StoreDataPoint(FRANum); // the files have always held the last point twice
    }
    m_display.ShowUnitStatus(FRANum, FRAStat[FRANum]);
}

void TFRAEngine::StoreDataPoint(int FRANum)
{
    const records::TFRAStat status = FRAStat[FRANum];
    // A point without a frequency is no measurement, and without a present slot there is no file
    // to put it in.
    if (!hasPresentSlot(FRANum) || status.FRA01_Recv.Freq == 0)
        return;
    const MeasurementFiles files = filesOf(FRANum, status.PresentChannel);
    report(files.StoreDataPoint(status.FRA01_Recv, now()));
    if (m_display.isCharted(FRANum, status.PresentChannel))
        m_display.ReloadLiveChart(files.dataPath());
}

void TFRAEngine::UploadWaveform(int FRANum)
{
    // Must be read before the loop: GetRawData shows the last accepted answer, and each
    // FRAGetWaveDP replaces it.
    const auto described = platform::valueAt<WaveformDescription>(m_link.GetRawData());
    Waveform waveform{described.frequency, described.interval};
    // A described count of 5000 is cut to 2048. The first sample that fails ends the upload, and
    // those before it are kept.
    for (quint32 index = 0; index < std::min(described.count, mostWaveformSamples); ++index) {
        if (m_link.FRAGetWaveDP(FRANum, described.rd_wave, index) != FraInquiry::Status)
            break;
        waveform.samples.push_back(platform::valueAt<Waveform::Sample>(m_link.GetRawData()));
    }
    if (!hasPresentSlot(FRANum))
        return;
    const int slot = FRAStat[FRANum].PresentChannel;
    report(filesOf(FRANum, slot).storeWaveform(waveform));
    if (m_display.isCharted(FRANum, slot))
        m_display.plotWaveform(waveform);
}

void TFRAEngine::Requeue(int FRANum)
{
    queueAgain(FRAWork[FRANum]);
    FRAStat[FRANum].FRAinProgress = false;
    // A slot may have been loaded but not started; going back to Load makes StartNext choose from
    // the queue again.
    FRAStat[FRANum].FRAStartStep = Load;
    workChanged(FRANum);
}

void TFRAEngine::Supervise(int FRANum)
{
    const bool isReachable = m_link.CheckActivity(FRANum) == Reply::Done;
    // Done even for a unit that does not answer: slots outside the queue lose their problem,
    // queued ones carry it over to OldProblem.
    for (TFRAWork &slot : FRAWork[FRANum]) {
        if (slot.QueuePos <= 0)
            slot.Problem = 0;
        else
            slot.OldProblem = slot.Problem;
    }
    // Without an answer the state below is an old one and must not start or end anything.
    if (!isReachable)
        return;

    const FraState state = FRAStat[FRANum].FRA01_Recv.Stat1;
    const bool isInProgress = FRAStat[FRANum].FRAinProgress;
    if (state == FraState::Problem)
        recoverFromProblem(FRANum);
    else if (state == FraState::Complete && isInProgress)
        finishMeasurement(FRANum);
    else if ((state == FraState::Idle || state == FraState::Complete) && !isInProgress)
        StartNext(FRANum);
}

void TFRAEngine::finishMeasurement(int FRANum)
{
    if (FRAStat[FRANum].FRA01_Recv.Testermode == FraMode::FCalibration && askToStoreFCal()) {
        FRAStat[FRANum].FRA01_Recv.Testermode = FraMode::Measurement;
        m_link.TestMode(0, storeFCalTest);
    }
    setPresentSlot(FRANum, SlotState::Complete);
    ResetFRA(FRANum);
}

void TFRAEngine::recoverFromProblem(int FRANum)
{
    // Taken before setPresentSlot, which renumbers the queue. PresentChannel may change only after
    // that call, or the next slot would be marked as the faulty one.
    const int next = queuedAt(FRAWork[FRANum], 1).value_or(noSlot);
    setPresentSlot(FRANum, SlotState::Problem);
    FRAStat[FRANum].PresentChannel = next;
    FRAStat[FRANum].CommandedAmp = 0;
    ResetFRA(FRANum);
}

void TFRAEngine::ResetFRA(int FRANum)
{
    records::TFRAStat &status = FRAStat.at(FRANum);
    m_display.ClearUnitStatus(FRANum);
    m_display.CloseLiveChart();
    m_link.ResetFRACMD(FRANum, ResetLevel::Stop);
    status.FRAStartStep = Load; // also between load and start, or the next slot would get this one's cell
    // Only a measurement that was running earns the pause. Step1Time is set 3 s ahead and
    // StartNext wants 2 s beyond it, so the next load comes about 5 s after the reset.
    if (std::exchange(status.FRAinProgress, false))
        status.Step1Time = now() + secondsAfterMeasurement / secondsPerDay;
}

void TFRAEngine::StartNext(int FRANum)
{
    constexpr double clockResolution = 0.0005;
    records::TFRAStat &status = FRAStat[FRANum];
    // The half millisecond of slack lets a pause that measures 1.9996 s pass as 2 s.
    if ((now() - status.Step1Time) * secondsPerDay < secondsBetweenStartSteps - clockResolution)
        return;
    // The slot is chosen for Load alone; Start must go to the slot that was loaded, even if the
    // queue has changed meanwhile.
    if (status.FRAStartStep == Load) {
        UpdateQueuePos(FRANum); // the station may have held a slot
        const auto next = queuedAt(FRAWork[FRANum], 1);
        if (!next)
            return;
        status.PresentChannel = *next;
        status.CommandedAmp = 0;
        setPresentSlot(FRANum, SlotState::Running);
    }

    // The order of the two conditions matters, as takeStartStep indexes the table by the present
    // slot.
    if (hasPresentSlot(FRANum) && takeStartStep(FRANum)) {
        // Set from the step just taken, before that step moves on: Load gives false and then
        // Start, Start gives true and then Load.
        status.FRAinProgress = status.FRAStartStep == Start;
        status.FRAStartStep = status.FRAinProgress ? Load : Start;
    } else {
        status.CommandedAmp = 0;
        status.FRAStartStep = Load;
        setPresentSlot(FRANum, SlotState::Problem);
    }
}

bool TFRAEngine::takeStartStep(int FRANum)
{
    records::TFRAStat &status = FRAStat[FRANum];
    const int slot = status.PresentChannel;
    // Read afresh at both steps. A file that cannot be read, like one without a procedure, yields
    // no block and fails the start.
    auto block = readDataFile(filesOf(FRANum, slot).dataPath()).value_or(DataFile()).procedure;
    if (!block)
        return false;
    status.CommandedAmp = block->Amplitude;
    m_display.ClearUnitStatus(FRANum);

    // The cell and the F Cal mark belong to the slot, so they overwrite what the stored procedure
    // holds.
    block->MuxChannel = quint32(slot);
    block->InFCal = FRAWork[FRANum][slot].InFCal;
    const Reply reply =
        status.FRAStartStep == Load ? m_link.LoadTest(FRANum, *block) : m_link.StartTest(FRANum);
    // Taken after the exchange, so the pause counts from the answer and not from the request.
    status.Step1Time = now();
    return reply == Reply::Done;
}

void TFRAEngine::setPresentSlot(int FRANum, SlotState state)
{
    // Quietly does nothing without a present slot, so finishing and recovering need no check of
    // their own.
    if (!hasPresentSlot(FRANum))
        return;
    TFRAWork &slot = FRAWork[FRANum][FRAStat[FRANum].PresentChannel];
    slot.Stat = state;
    slot.Problem = 0;
    workChanged(FRANum);
}

} // namespace fralib
