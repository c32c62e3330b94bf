/*
 * Runs impedance sweeps on a frequency response analyzer through a library whose calls may wait;
 * all of them but the closing one go through one sequence and hand their results to continuations.
 * Update polls the unit, and takeStatus uses the reading to follow a started sweep or to reset a
 * unit that is active when it should not be. A measurement begins with SetMux; repeated calls of
 * measure then load it, start it and report its outcome. ResetIT frees the driver from any stage
 * and voids queued sweep steps by raising m_resets.
 */
#include "engine/instruments/drivers/inhouse/inhousedriver.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/devices/fra/datapoint.h"
#include "engine/instruments/drivers/inhouse/readings.h"
#include "engine/instruments/drivers/inhousestatus.h"
#include "fralib/library/exports.h"
#include "fralib/procedure.h"
#include "platform/files/files.h"
#include "platform/network/socket.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/devices/fra.h"

#include <future>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using devices::fra::AnalyzerWindow, devices::fra::Comm, devices::fra::Machine, records::FraState;

// A poll without reply that took 801 ms or more makes Update leave out the next 9, since each poll
// holds up the sequence while it waits.
constexpr int slowPollMs = 800, pollsLeftOut = 9;
constexpr int longestCompletion = 60; // seconds

bool isSoundSweep(const QString &path)
{
    // An unreadable file counts as an empty one. It is read here, on the thread of the library
    // call, just before loading.
    const auto block = fralib::loadBlockOf(platform::readFile(path).value_or(QByteArray()));
    // NaN and infinity fail the first test, zero and negative values the second.
    const auto isSound = [](float value) { return std::isfinite(value) && value > 0; };
    return block && isSound(block->Amplitude) && isSound(block->InitFreq) && isSound(block->FinalFreq)
           && block->StepsPerDecade > 0;
}

} // namespace

std::unique_ptr<FraDriver> makeInHouseDriver(FraSettings &settings, int FRANum)
{
    const QString text = settings.FRASettings.at(FRANum).TvkFRA.IPAddr;
    if (const auto address = platform::parseAddress(platform::trim(text)))
        return std::make_unique<TTrevikFRAForm>(settings, FRANum, *address);
    base::reportFailure(schedulerPlace,
                        QString("The FRA's IP_Addr \"%1\" in System.ini is no address.").arg(text));
    return nullptr;
}

TTrevikFRAForm::TTrevikFRAForm(FraSettings &settings, int FRANum, quint32 address)
    : m_settings(settings.FRASettings.at(FRANum)), m_externalMux(settings, FRANum, TMuxType::CH08MUX)
{
    // The lambda keeps its own copies, because the library gets pointers to them on another thread
    // after the constructor may have returned. Being queued first, the call precedes all others in
    // the sequence.
    call([address, port = quint16(m_settings.TvkFRA.PortNum), count = quint16(m_settings.MUXChans),
          root = platform::toAnsi(base::shared().paths.TrevikPath)] {
        fralib::InitFRA(&address, &port, &count, root.constData(), nullptr);
        return 0;
    });
}

void TTrevikFRAForm::call(LibraryCall work, Continuation done)
{
    const auto result = std::make_shared<std::future<qint32>>();
    // The launch policy is needed: a deferred future would never report ready, and the sequence
    // would stand still. The wait of 0 s only asks, so the thread that drives the sequence is not
    // held up.
    m_calls.then([=] { *result = std::async(std::launch::async, work); }).until([=] {
        return result->wait_for(0s) == std::future_status::ready;
    });
    if (done)
        m_calls.then([=] { done(result->get()); });
}

void TTrevikFRAForm::callForSweep(LibraryCall work, Continuation done)
{
    // The count of resets is noted when the step is queued and compared twice, before the work
    // begins and after it ends. Queued at 4, a step is dropped once ResetIT has made it 5; work
    // already running finishes, but its result is ignored.
    m_calls.then([=, this, resets = m_resets] {
        if (resets != m_resets)
            return;
        call(work, [=, this](qint32 result) {
            if (resets == m_resets)
                done(result);
        });
    });
}

void TTrevikFRAForm::Update()
{
    m_externalMux.repeatMissedReset();
    watchCompletion();
    if (IgnoreCount > 0) {
        // One Update uses up one poll to leave out. The flag in the next branch keeps a second
        // ping from being queued while the first is waiting or running.
        --IgnoreCount;
    } else if (!std::exchange(m_isPinging, true)) {
        // The other thread fills a record of its own; FRAStat is overwritten only in the
        // continuation, so its readers never meet a half-written status.
        const auto fresh = std::make_shared<records::TFRAStat>();
        const auto ping = [fresh] {
            // Timed inside the work, so the wait in the sequence for earlier calls does not count
            // as slowness of the unit.
            const quint64 start = platform::tick64();
            fralib::PingFRA();
            fralib::GetFRAStat(fresh.get());
            return qint32(platform::tick64() - start);
        };
        call(ping, [this, fresh](qint32 tookMs) {
            FRAStat = *fresh;
            takeStatus(tookMs);
        });
    }
}

void TTrevikFRAForm::takeStatus(qint64 tookMs)
{
    m_isPinging = false;
    updateStatus(m_status, FRAStat);
    if (m_status.CommStatus == Comm::NoReply && tookMs > slowPollMs)
        IgnoreCount = pollsLeftOut;
    if (auto *window = m_window.window<AnalyzerWindow>())
        ShowStatus(*window, FRAStat);

    // While a reset is under way the unit may still look active, and a second reset would be
    // pointless; hence the test of isBusy.
    if (m_stage == Stage::Started)
        followSweep();
    else if (!isBusy() && m_status.CommStatus <= Comm::DataPoint && hasMissedStop())
        ResetIT();
}

// The sweep may since have ended in a problem, for want of its cell. That of a failed sweep stays until the
// measurement is resumed.
bool TTrevikFRAForm::hasMissedStop() const
{
    // Free expects a unit at rest, so both states call for a reset there. Over tolerates Problem,
    // which keeps a failed sweep as it is.
    const FraState state = FRAStat.FRA01_Recv.Stat1;
    return (m_stage == Stage::Free && platform::isOneOf(state, FraState::Active, FraState::Problem))
           || (m_stage == Stage::Over && state == FraState::Active);
}

void TTrevikFRAForm::followSweep()
{
    // The point is stored before the outcome is looked at, so one that arrives with the last
    // status is not lost. A frequency of 0 marks a reading without a point.
    if (m_status.CommStatus == Comm::DataPoint && FRAStat.FRA01_Recv.Freq != 0) {
        devices::fra::WriteDataPoint(m_measurement.TestChan, dataPointOf(FRAStat.FRA01_Recv));
        m_points.add(FRAStat.FRA01_Recv.Freq);
    }
    m_hasMissedAnswer |= m_status.CommStatus == Comm::Error;
    // A controller that has lost its power comes back idle, and would never end the sweep.
    m_outcome = m_status.CommStatus == Comm::Download
                    ? SweepOutcome{SweepOutcome::Failed, FraProblem(m_status.MachineProblemCode),
                                   FraEvent::StoppedWithProblem}
                    : outcomeOf(m_status);
    if (!m_outcome)
        return;
    // Later polls no longer reach followSweep, so the outcome stands until SetMux clears it.
    m_stage = Stage::Over;
    // A disturbed answer alone does no harm; only if a planned frequency is absent as well does
    // the complete sweep become one to repeat.
    if (m_outcome->kind == SweepOutcome::Complete && m_hasMissedAnswer && !m_points.areWhole()) {
        base::reportFailure(
            schedulerPlace,
            "The FRA's answers were disturbed, and the spectrum lacks points. It is measured again.",
            m_measurement.TestChan);
        m_outcome = {SweepOutcome::Again};
    }
}

void TTrevikFRAForm::watchCompletion()
{
    const bool isComplete =
        platform::isOneOf(m_status.CommStatus, Comm::Ok, Comm::DataPoint, Comm::NotConfirmed)
        && FRAStat.FRA01_Recv.Stat1 == FraState::Complete;
    // Counts the updates in a row that find the unit complete and stops at 60; any other reading
    // starts again from 0. At 60 a driver without a measurement resets the unit.
    CompleteTO = isComplete ? std::min(CompleteTO + 1, longestCompletion) : 0;
    if (CompleteTO == longestCompletion && m_stage == Stage::Free && !isBusy())
        ResetIT();
}

bool TTrevikFRAForm::isReady() const
{
    return !isBusy() && isIdle(m_status);
}

bool TTrevikFRAForm::isOutOfReach() const
{
    return instruments::isOutOfReach(m_status);
}

void TTrevikFRAForm::afterRestart(int MuxChan)
{
    if (m_settings.hasMuxControllers())
        m_externalMux.noteConnected(MuxChan);
}

void TTrevikFRAForm::SetMux(const Measurement &measurement)
{
    // Outcome and switching result of the previous measurement must go first, or pollMux and
    // measure would hand them out for this one.
    m_measurement = measurement;
    m_stage = Stage::Selected;
    m_outcome.reset();
    m_isSwitched.reset();
    if (m_settings.TvkFRA.MuxType == InHouseMux::BuiltIn)
        selectOwnChannel(measurement.MuxChan);
    else if (m_settings.hasMuxControllers())
        SelectExternalMux();
    else
        m_isSwitched = true;
}

void TTrevikFRAForm::SelectExternalMux()
{
    const std::shared_future<bool> switched = m_externalMux.SetMux(m_measurement.MuxChan);
    // The future is only asked, not waited for, while the external multiplexer switches. A reset
    // in the meantime makes the answer worthless, which the count of resets shows.
    m_calls.until([switched] { return switched.wait_for(0s) == std::future_status::ready; })
        .then([this, switched, resets = m_resets] {
            if (resets != m_resets)
                return;
            if (switched.get())
                return selectOwnChannel(0);
            ResetIT();
            m_isSwitched = false;
        });
}

// The load names a channel again, and its failure counts.
void TTrevikFRAForm::selectOwnChannel(int MuxChan)
{
    callForSweep([channel = quint16(MuxChan)] { return fralib::FRASetMux(&channel); },
                 [this](qint32) { m_isSwitched = true; });
}

std::optional<SweepOutcome> TTrevikFRAForm::measure()
{
    // Each call moves on by at most one step. During Waiting and Started it changes nothing and
    // returns an empty outcome until a continuation or followSweep has set one.
    if (m_stage == Stage::Selected)
        LoadTest();
    else if (m_stage == Stage::Loaded)
        StartTest();
    else if (m_outcome && m_outcome->kind != SweepOutcome::Failed)
        ResetIT();
    return m_outcome;
}

void TTrevikFRAForm::LoadTest()
{
    // Set before the call is queued, so the next measure does not load a second time.
    m_stage = Stage::Waiting;
    callForSweep(
        [channel = quint16(m_measurement.MuxChan), path = m_measurement.FRAProcName] {
            return isSoundSweep(path) ? fralib::FRALoadTest(&channel, platform::toAnsi(path).constData())
                                      : fralib::wrongKindOfFile;
        },
        [this](qint32 result) { goOnTo(Stage::Loaded, result); });
}

void TTrevikFRAForm::StartTest()
{
    m_stage = Stage::Waiting;
    // The file is parsed again for the frequencies to expect. If it cannot be read or is of
    // another kind, the expected points come from empty sweep values.
    const formats::FraFile file = platform::readFile(m_measurement.FRAProcName)
                                      .and_then(formats::parseFraFile)
                                      .value_or(formats::FraFile());
    const auto *sweep = std::get_if<formats::InHouseFraFile>(&file);
    m_points = PointsOfSweep(sweep ? sweepOf(*sweep) : SweepValues());
    m_hasMissedAnswer = false;
    if (auto *window = m_window.window<AnalyzerWindow>())
        ClearDisplay(*window);
    callForSweep(fralib::FRAStartTest, [this](qint32 result) { goOnTo(Stage::Started, result); });
}

void TTrevikFRAForm::goOnTo(Stage stage, qint32 result)
{
    // Reached only if no reset came in between. A result other than 0 ends the measurement as a
    // failed start, whichever of the two steps it came from.
    m_stage = stage;
    if (result != 0) {
        ResetIT();
        m_outcome = {SweepOutcome::Failed, FraProblem::StartFailed, FraEvent::StartFailed};
    }
}

void TTrevikFRAForm::ResetIT()
{
    m_stage = Stage::Free;
    ++m_resets;
    // A count and not a flag, because resets can overlap: with two queued, the driver stays busy
    // until the second is done.
    ++m_resetsUnderWay;
    call(fralib::ResetFRA, [this](qint32) {
        if (m_settings.hasMuxControllers())
            m_externalMux.ResetMux();
        --m_resetsUnderWay;
        // The last reading dates from before the reset. Unknown keeps isReady false until a new
        // poll finds the unit idle.
        m_status.MachineStatus = Machine::Unknown;
    });
}

void TTrevikFRAForm::Show()
{
    m_window.open([] { return new AnalyzerWindow("TrevikFRAForm", "Trevik Frequency Response Analyzer"); },
                  Qt::NonModal);
}

void TTrevikFRAForm::CloseIt()
{
    if (m_stage != Stage::Free)
        ResetIT();
    // CloseFRA does not go through the sequence, so resets and the external multiplexer have to
    // come to rest before it.
    m_calls.until([this] { return !isBusy(); }).finish();
    fralib::CloseFRA();
}

} // namespace engine::instruments
