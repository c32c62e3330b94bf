/*
 * Takes the cells of one analyzer through its queue, one at a time. tick() drives it: the due
 * entry with the lowest turn is checked, its channel's relay opened, the multiplexer switched and
 * the driver asked until there is an outcome. m_held is the entry that has the unit and
 * StartProgress tells how far it is, while the waits for relays and driver are queued in m_relays.
 * Unless a failure keeps the unit held, release() closes the channel's relay and only then frees
 * the unit for the next entry.
 */
#include "engine/instruments/scheduler/fraunit.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/devices/fra/datapoint.h"
#include "engine/link/commands/commands.h"
#include "engine/link/readings/conversions.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "records/channelstate.h"
#include "records/devices/fra.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using enum QueueStatus;
using platform::isOneOf;

constexpr auto relayOpens = 100ms, relayCloses = 200ms, restAfterQueueing = 500ms;
constexpr auto longestSilence = 1min;

bool connectChannel(const TFRAQueue &entry, bool connected)
{
    return link::switchIsoRelay(entry.TestChan, connected);
}

// A channel whose board is out of reach has another state: the board could neither open the relay nor tell of
// the cell.
bool awaitsAnalyzer(int channel)
{
    return base::stateOf(channel) == records::ChannelState::EDA;
}

// Readers take the first record of the step for no point of the spectrum, and skip this one if it is another.
void writeStepRecord(int channel)
{
    const double volts = link::ChannelVoltage(channel, base::shared().status[channel]);
    devices::fra::WriteDataPoint(channel, {.TestVoltage = float(volts)});
}

} // namespace

// Eight bytes from loopcount on are compared as one number, so a change anywhere in them makes
// another visit, even at the same Step.
StepVisit StepVisit::of(int channel)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    return {status.Step, platform::valueAt<quint64>(platform::bytesOf(status),
                                                    offsetof(records::VBchInfoType, loopcount))};
}

// FRAQueue gets its final size here. It must not grow later, because m_held and the queued
// callbacks point to its entries.
FraUnit::FraUnit(int FRANum, const TFRASettings &settings, std::unique_ptr<FraDriver> driver)
    : m_settings(settings), m_driver(std::move(driver)), FRAQueue(settings.MUXChans)
{
    for (int MuxChan = 0; TFRAQueue & entry : FRAQueue) {
        entry.FRANum = FRANum;
        entry.MuxChan = MuxChan++;
    }
    m_lastReached.restart();
}

bool FraUnit::hasActiveEntry() const
{
    return m_held && isOneOf(m_held->Status, Running, Waiting);
}

// After a failure the entry is still held, but with Progress::Over it no longer counts as
// measuring.
bool FraUnit::isMeasuring() const
{
    return m_held && !isOneOf(StartProgress, Progress::Over, Progress::Releasing);
}

// An idle entry may still be held while it is released, and release() needs its old TestChan to
// close the right relay.
void FraUnit::assign(int MuxChan, int TestChan)
{
    if (TFRAQueue &entry = FRAQueue.at(MuxChan); entry.Status == Idle && !holds(MuxChan))
        entry.TestChan = TestChan;
}

void FraUnit::enqueue(TFRAQueue &entry)
{
    entry.Status = Queued;
    entry.Problem = FraProblem::None;
    entry.turn = ++m_turns;
    entry.RequestTime.restart();
}

void FraUnit::AddToQueue(int MuxChan, const QString &name)
{
    TFRAQueue &entry = FRAQueue.at(MuxChan);
    // An entry that is already queued is taken again and gets a new turn, so it moves to the end.
    if (!isOneOf(entry.Status, Idle, Queued))
        return;
    // The flag is used up here. If the board still reports the visit that was finished, the entry
    // becomes Left instead of being measured a second time.
    if (std::exchange(entry.isVisitOver, false) && entry.visit == StepVisit::of(entry.TestChan)) {
        entry.Status = Left;
        return;
    }
    static_cast<Profile &>(entry) = profileNamed(entry.TestChan, name, m_settings.FRAType);
    entry.visit = StepVisit::of(entry.TestChan);
    enqueue(entry);
    // While it waits, the cell belongs to its channel. If the entry is held, the analyzer may
    // still be on the cell, and release() closes the relay in its own time.
    if (!holds(MuxChan))
        connectChannel(entry, true);
}

// A running entry is left alone. For one that had Left, isVisitOver keeps that knowledge, since
// the status is lost.
void FraUnit::ClearQueue(int MuxChan)
{
    if (TFRAQueue &entry = FRAQueue.at(MuxChan); entry.Status != Running) {
        entry.isVisitOver = entry.Status == Left;
        entry.Status = Idle;
        entry.Problem = FraProblem::None;
    }
}

void FraUnit::restore(int MuxChan, QueueStatus status)
{
    TFRAQueue &entry = FRAQueue.at(MuxChan);
    entry.Status = status;
    entry.visit = StepVisit::of(entry.TestChan);
    entry.mayLackStepRecord = status == Suspended;
    // The driver is not called while a cell is held, as that one may be on the analyzer.
    if (status == Suspended && m_driver && !m_held)
        attempt([&] { m_driver->afterRestart(MuxChan); });
}

void FraUnit::SuspendOrStopFRA(int MuxChan, QueueStatus next)
{
    TFRAQueue &entry = FRAQueue.at(MuxChan);
    // An idle entry may still carry an earlier visit, whose end says nothing about the present
    // one.
    if (const StepVisit present = StepVisit::of(entry.TestChan);
        entry.Status == Idle && entry.visit != present) {
        entry.visit = present;
        entry.isVisitOver = false;
    }
    // Only a suspension keeps the mark. From Left to Suspended it is true, so ResumeFRA() makes
    // the entry Left again without a measurement; with any other next status it ends as false.
    entry.isVisitOver |= entry.Status == Left;
    entry.Status = next;
    entry.isVisitOver &= next == Suspended;
    if (next != Suspended)
        entry.Problem = FraProblem::None;

    if (!holds(MuxChan)) {
        connectChannel(entry, true);
    } else {
        if (StartProgress != Progress::Releasing && m_driver)
            attempt([&] { m_driver->StopIT(); });
        // This drops the pending steps of an earlier release, whose last one could otherwise
        // overwrite the new status with Left or Queued.
        release();
    }
}

void FraUnit::ResumeFRA(int MuxChan, const QString &name)
{
    TFRAQueue &entry = FRAQueue.at(MuxChan);
    if (!isOneOf(entry.Status, Suspended, Waiting))
        return;
    if (entry.Status == Waiting) {
        if (m_driver)
            attempt([&] { m_driver->recover(); });
        release();
    }
    // AddToQueue() refuses a suspended or waiting entry, so it has to be idle first. If release()
    // is still at work, the entry is queued already but can't start until m_held is null.
    entry.Status = Idle;
    AddToQueue(MuxChan, name);
}

// Channel and analyzer are never both on the cell: the analyzer lets go before the channel gets it back.
void FraUnit::release(std::function<void()> afterwards)
{
    // Needs a held entry. m_held stays set until the relay has had its 200 ms, so no other entry
    // starts before; afterwards runs last, when the unit is free.
    StartProgress = Progress::Releasing;
    m_relays.clear();
    m_relays.until([this] { return !m_driver || !m_driver->isBusy(); })
        .then([this] { connectChannel(*m_held, true); })
        .pause(relayCloses)
        .then([this, afterwards = std::move(afterwards)] {
            m_held = nullptr;
            if (afterwards)
                afterwards();
        });
}

void FraUnit::tick(bool mayStart)
{
    if (!attempt([&] { step(mayStart); }))
        failAfterException();
}

void FraUnit::step(bool mayStart)
{
    if (m_driver)
        m_driver->Update();
    // Without a driver the silence never adds up to a minute; start() then reports that the
    // analyzer can't be reached.
    if (!m_driver || !m_driver->isSilent())
        m_lastReached.restart();
    if (!m_held) {
        TFRAQueue *next = nextEntry();
        if (next && m_lastReached.hasRun(longestSilence))
            tellInQueue(*next, FraProblem::CannotConnect, FraEvent::OpenFailed);
        else if (next && mayStart && (!m_driver || m_driver->isReady()))
            start(*next);
    } else if (StartProgress == Progress::Settling) {
        if (StartDT.hasRun(std::chrono::seconds(m_settings.MuxSettlingTime)))
            StartProgress = Progress::Measuring;
    } else if (StartProgress == Progress::Measuring) {
        // StartProgress is looked at again because it may change during measure(), and the outcome
        // of a measurement that has been ended must not be applied.
        if (const auto outcome = m_driver->measure(); outcome && StartProgress == Progress::Measuring)
            conclude(*m_held, *outcome);
    }
}

TFRAQueue *FraUnit::nextEntry()
{
    const auto isDue = [](const TFRAQueue &each) {
        return each.Status == Queued && awaitsAnalyzer(each.TestChan);
    };
    // False sorts before true, so due entries come first and then the lowest turn: of due 7, not
    // due 2 and due 5, the one with 5 is taken. If none is due, the result is some other entry,
    // hence the second check.
    TFRAQueue &entry = *std::ranges::min_element(
        FRAQueue, {}, [&](const TFRAQueue &each) { return std::pair(!isDue(each), each.turn); });
    return isDue(entry) && entry.RequestTime.hasRun(restAfterQueueing) ? &entry : nullptr;
}

// The cell stays in the queue, and is measured as soon as the problem is mended.
void FraUnit::tellInQueue(TFRAQueue &entry, FraProblem problem, FraEvent event)
{
    // Called at each tick while the problem lasts, it reports only when the problem changes.
    if (std::exchange(entry.Problem, problem) != problem)
        entry.report(int(event));
}

void FraUnit::start(TFRAQueue &entry)
{
    // The unit isn't held yet, so this entry stays queued with its relay closed. The refusals
    // further down hold the unit.
    if (entry.FRAProcName.isEmpty() || !platform::fileExists(entry.FRAProcName))
        return tellInQueue(entry, FraProblem::NoProfile, FraEvent::NoProfile);

    entry.Problem = FraProblem::None;
    m_held = &entry;
    StartProgress = Progress::Switching;
    const auto volts = float(link::ChannelVoltage(entry.TestChan, base::shared().status[entry.TestChan]));
    if (!m_driver)
        refuse(entry, FraProblem::CannotConnect, FraEvent::OpenFailed);
    else if (volts > m_settings.HiV || volts < m_settings.LoV)
        refuse(entry, FraProblem::VoltageOutsideLimits, FraEvent::VoltageOutsideLimits);
    else if (GetFRAFileType(entry.FRAProcName) != m_settings.FRAType)
        refuse(entry, FraProblem::WrongProfile, FraEvent::WrongProfile);
    else
        switchMux(entry);
}

// The analyzer is switched to the cell only when the relay is known to be open, or the channel would be on it
// too.
void FraUnit::switchMux(TFRAQueue &entry)
{
    // When the command to open the relay fails, the multiplexer isn't touched and the entry goes
    // to the end of the queue.
    if (!connectChannel(entry, false))
        return release([this, &entry] { enqueue(entry); });
    m_relays.pause(relayOpens).then([this, &entry] {
        if (!attempt([&] { m_driver->SetMux(entry); }))
            failAfterException();
    });
    m_relays.until([this, &entry] {
        // No value means still switching and repeats the step. It starts as false so that an
        // exception in pollMux() counts as a failure instead of being waited on for good.
        std::optional<bool> isSwitched = false;
        attempt([&] { isSwitched = m_driver->pollMux(); });
        if (isSwitched == true) {
            entry.Status = Running;
            if (std::exchange(entry.mayLackStepRecord, false))
                writeStepRecord(entry.TestChan);
            StartProgress = Progress::Settling;
            StartDT.restart();
            m_driver->Show();
        } else if (isSwitched == false) {
            const SweepOutcome why = m_driver->whyNotSwitched();
            // The driver must name an event here, as value() throws without one; the kind of its
            // outcome isn't used.
            refuse(entry, why.problem, why.event.value());
        }
        return isSwitched.has_value();
    });
}

// The entry becomes Waiting and keeps the unit until it is resumed, suspended or stopped. Its
// channel gets the cell back meanwhile, once the driver has let go and 100 ms have passed.
void FraUnit::refuse(TFRAQueue &entry, FraProblem problem, FraEvent event)
{
    conclude(entry, {SweepOutcome::Failed, problem, event});
    m_relays.until([this] { return !m_driver || !m_driver->isBusy(); }).pause(relayOpens).then([&entry] {
        connectChannel(entry, true);
    });
    entry.report(int(FraEvent::BackInQueue));
}

void FraUnit::conclude(TFRAQueue &entry, const SweepOutcome &outcome)
{
    if (outcome.event)
        entry.report(int(*outcome.event),
                     outcome.event == FraEvent::StoppedWithProblem ? int(outcome.problem) : 0);
    switch (outcome.kind) {
    case SweepOutcome::Complete:
        // Set before the release ends, so a suspension in between still knows that the visit is
        // measured.
        entry.isVisitOver = true;
        return release([&entry] { entry.Status = Left; });
    case SweepOutcome::Again:
        return release([this, &entry] { enqueue(entry); });
    case SweepOutcome::Failed:
        StartProgress = Progress::Over;
        entry.Status = Waiting;
        entry.Problem = outcome.problem;
    }
}

// An exception that comes back every second is reported once.
bool FraUnit::attempt(const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const std::exception &error) {
        // The text is compared with the last one reported, also when calls have succeeded in
        // between.
        if (std::exchange(m_lastException, error.what()) != error.what())
            base::reportFailure(schedulerPlace, m_lastException);
        return false;
    }
}

void FraUnit::failAfterException()
{
    // What is over or being released has ended already; refusing it again would repeat the events
    // at every failing tick.
    if (!m_held || isOneOf(StartProgress, Progress::Over, Progress::Releasing))
        return;
    // Pending steps go first, or the multiplexer could still be switched to the cell after
    // StopIT().
    m_relays.clear();
    attempt([&] { m_driver->StopIT(); });
    refuse(*m_held, FraProblem::StartFailed, FraEvent::StartFailed);
}

} // namespace engine::instruments
