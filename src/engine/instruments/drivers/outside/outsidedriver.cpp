/*
 * Drives one outside analyzer and its multiplexer from the UI thread, while the analyzer's slow
 * calls run as jobs on its SweepThread. SetMux() begins to connect the cell, pollMux() tells when
 * that is done, and measure() is then called repeatedly until it gives an outcome. Work that has
 * to wait for a job or the multiplexer is queued in m_steps, which keeps its order. m_mayBeLive
 * remembers that the analyzer may still be driving a cell; it must be stopped before the next one
 * is connected.
 */
#include "engine/instruments/drivers/outside/outsidedriver.h"

#include "engine/base/events/guard.h"
#include "platform/oneof.h"
#include "platform/uithread.h"

#include <QDeadlineTimer>
#include <QScopedValueRollback>

namespace engine::instruments {

using namespace std::chrono_literals;

OutsideDriver::OutsideDriver(std::unique_ptr<Analyzer> analyzer, Multiplexer mux,
                             std::chrono::milliseconds patience)
    : m_analyzer(std::move(analyzer)), m_mux(std::move(mux)), m_patience(patience)
{
    m_analyzer->ResetMux = [this] { ResetMux(); };
    start([&analyzer = *m_analyzer] { analyzer.switchOn(); });
}

// A call that hangs in a library can't be ended, and may yet return: its analyzer is left to it.
OutsideDriver::~OutsideDriver()
{
    SweepThread &thread = m_analyzer->thread;
    thread.cancel();
    // The wait goes on serving calls to this thread. A job already known to be stuck has used up
    // its patience and gets no more.
    if (platform::waitServingCalls([&] { return !thread.isRunning(); }, m_isStuck ? 0ms : m_patience))
        thread.join();
    else
        m_analyzer.release()->leaveDisplay();
}

// A job may outlive this driver, so it reaches it only through onUi.
void OutsideDriver::start(std::function<void()> job)
{
    m_isStuck = false;
    m_sinceLastSign.start();
    m_analyzer->thread.start(std::move(job));
}

void OutsideDriver::run(std::function<void()> job)
{
    awaitJob();
    m_steps.then([this, job = std::move(job)] {
        // After awaitJob() a thread that still runs is a stuck one; the job is then left out.
        if (!m_analyzer->thread.isRunning())
            start(job);
    });
    awaitJob();
}

void OutsideDriver::awaitJob()
{
    m_steps.until([this, deadline = std::optional<QDeadlineTimer>()]() mutable {
        if (m_isStuck || !m_analyzer->thread.isRunning())
            return true;
        // The time counts from the first look at the job, not from when this step was queued
        // behind others.
        if (!deadline)
            deadline.emplace(m_patience);
        if (!deadline->hasExpired())
            return false;
        m_isStuck = m_mayBeLive = true;
        m_analyzer->thread.cancel();
        base::reportFailure(
            schedulerPlace,
            QString("The analyzer with FRA number %1 (unit %2) does not respond, and could not be "
                    "stopped. Switch it off and on, and start the program again if that "
                    "doesn't help.")
                .arg(m_analyzer->FRANum + 1) // as its window counts
                .arg(m_analyzer->FRANum));
        return true;
    });
}

// A call that never returns would hold the cell for good, and nobody would hear of it.
bool OutsideDriver::tickUntilHung()
{
    constexpr int patiencesForStep = 30;
    // Each sign of life starts the count again. With a patience of 10 s, a step may be silent for
    // 300 s.
    if (m_analyzer->thread.tick())
        m_sinceLastSign.start();
    return m_sinceLastSign.hasExpired(patiencesForStep * m_patience.count());
}

void OutsideDriver::switchMux(Switching switching)
{
    // Noted when the switch is queued, not when it is done, so a ResetMux() that comes in between
    // still queues its own switching off, and a second one does nothing.
    m_mayHaveCell = switching == Switching::On;
    m_steps.then([=, this] {
        m_analyzer->beforeSwitching(switching);
        switching == Switching::On ? m_mux.SetMux(m_measurement.MuxChan) : m_mux.ResetMux();
    });
    m_steps.until([this] { return !m_mux.isBusy(); }).then([=, this] {
        m_analyzer->afterSwitching(switching, m_mux.lastFault(), m_steps);
    });
}

void OutsideDriver::ResetMux()
{
    if (m_mayHaveCell)
        switchMux(Switching::Off);
}

void OutsideDriver::afterRestart(int MuxChan)
{
    // Nothing is known of the analyzer after a restart, so it counts as live until Update() or
    // SetMux() has stopped it.
    m_mux.noteConnected(MuxChan);
    m_mayBeLive = m_hasMissedStop = true;
}

// A stop that the analyzer has missed is repeated until it is heard: it may still be driving a cell.
void OutsideDriver::Update()
{
    constexpr auto interval = 30s;
    m_mux.repeatMissedReset();
    if (!m_hasMissedStop || m_stage != Stage::Free || !isReady() || !m_lastRecovery.hasRun(interval))
        return;
    m_stage = Stage::Recovering;
    run([&analyzer = *m_analyzer] {
        const QScopedValueRollback quietly(analyzer.isQuiet, true);
        // Set before open(), so that a failure there still counts as a missed stop unless the
        // analyzer says otherwise.
        analyzer.rests = false;
        if (!analyzer.open())
            analyzer.StopIT();
    });
    m_steps.then([this] {
        m_lastRecovery.restart();
        // SetMux() or StopIT() may have moved on to another stage in the meantime, which must not
        // be overwritten.
        if (m_stage == Stage::Recovering)
            m_stage = Stage::Free;
        checkRest();
    });
}

void OutsideDriver::checkRest()
{
    m_hasMissedStop = m_isStuck || !m_analyzer->rests;
    // Only ever raised here; pollMux() and measure() lower it first, from the outcome of their
    // job.
    m_mayBeLive |= m_hasMissedStop;
}

void OutsideDriver::SetMux(const Measurement &measurement)
{
    m_measurement = measurement;
    m_isSwitched.reset();
    m_openFailure.reset();
    if (!m_mayBeLive)
        return connectCell();
    m_stage = Stage::MakingSafe;
    m_analyzer->prepare(m_measurement);
    // prepare() has just noted the step, but this job only stops the analyzer and must not store
    // points in it.
    m_analyzer->stopStoring();
    start([this, &analyzer = *m_analyzer] {
        const std::optional<SweepOutcome> failure = analyzer.open();
        if (!failure)
            analyzer.StopIT();
        analyzer.thread.onUi([this, failure] { m_openFailure = failure; });
    });
}

// Empty while the switching is under way, then true for a connected cell or false for a failure.
// After MakingSafe the cell is connected only if open() succeeded and the analyzer rests.
std::optional<bool> OutsideDriver::pollMux()
{
    if (m_stage != Stage::MakingSafe)
        return m_isSwitched;
    if (m_analyzer->thread.isRunning()) {
        if (tickUntilHung()) {
            StopIT();
            m_openFailure = {SweepOutcome::Failed, FraProblem::CannotConnect, FraEvent::OpenFailed};
            m_isSwitched = false;
        }
        return m_isSwitched;
    }
    m_mayBeLive = m_openFailure.has_value();
    checkRest();
    if (m_mayBeLive) {
        m_stage = Stage::Free;
        m_isSwitched = false;
    } else {
        connectCell();
    }
    return m_isSwitched;
}

void OutsideDriver::connectCell()
{
    m_stage = Stage::Connected;
    switchMux(Switching::On);
    m_steps.then([this] {
        m_isSwitched = m_mux.lastFault() == MuxFault::None;
        // A multiplexer that reports a fault may still have switched, so it is switched off again.
        if (!*m_isSwitched)
            ResetMux();
    });
}

std::optional<SweepOutcome> OutsideDriver::measure()
{
    SweepThread &thread = m_analyzer->thread;
    if (m_stage == Stage::Connected) {
        m_stage = Stage::Sweeping;
        m_analyzer->prepare(m_measurement);
        // Stands if the job ends by an exception before it has an outcome to hand over.
        m_outcome = {SweepOutcome::Failed, FraProblem::StartFailed, FraEvent::StartFailed};
        start([this, &analyzer = *m_analyzer] {
            const auto sweep = [&] {
                const std::optional<SweepOutcome> failure = analyzer.open();
                analyzer.thread.onUi(
                    [this, outcome = failure ? *failure : analyzer.sweep()] { m_outcome = outcome; });
            };
            // An exception skips the normal end of the sweep, so the analyzer is stopped here,
            // still on its own thread.
            if (!base::guarded(schedulerPlace, sweep))
                analyzer.StopIT();
        });
    }
    if (thread.isRunning()) {
        if (!tickUntilHung())
            return std::nullopt;
        StopIT();
        return SweepOutcome{SweepOutcome::Failed, FraProblem::CannotConnect, FraEvent::RunFailed};
    }
    m_stage = Stage::Free;
    m_mayBeLive = m_outcome.event == FraEvent::RunFailed;
    checkRest();
    m_analyzer->stopStoring();
    // Does nothing if the analyzer has already asked for it through its ResetMux during the sweep.
    ResetMux();
    return m_outcome;
}

// The multiplexer is switched off in any case: it may have missed the last time.
void OutsideDriver::StopIT()
{
    // Free and Connected have no sweep, recovery or safety stop to cancel. The analyzer's stop is
    // queued before the multiplexer's, so the cell is released only after the stop has ended or
    // got stuck.
    if (!platform::isOneOf(std::exchange(m_stage, Stage::Free), Stage::Free, Stage::Connected))
        m_analyzer->thread.cancel();
    m_analyzer->stopStoring();
    run([&analyzer = *m_analyzer] { analyzer.StopIT(); });
    m_steps.then([this] { checkRest(); });
    switchMux(Switching::Off);
}

void OutsideDriver::CloseIt()
{
    if (m_stage != Stage::Free)
        StopIT();
    // Queued behind any stop, so the analyzer is switched off last.
    run([&analyzer = *m_analyzer] { analyzer.switchOff(); });
    m_steps.finish();
}

} // namespace engine::instruments
