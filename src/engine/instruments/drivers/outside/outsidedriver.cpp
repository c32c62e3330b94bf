#include "engine/instruments/drivers/outside/outsidedriver.h"

#include "engine/base/events/guard.h"

namespace engine::instruments {

OutsideDriver::OutsideDriver(std::unique_ptr<Analyzer> analyzer, Multiplexer mux)
    : m_analyzer(std::move(analyzer)), m_mux(std::move(mux))
{
    m_analyzer->ResetMux = [this] { ResetMux(); };
    run([this] { m_analyzer->switchOn(); });
}

OutsideDriver::~OutsideDriver()
{
    m_analyzer->thread.cancel();
    m_analyzer->thread.join();
}

void OutsideDriver::run(std::function<void()> job)
{
    const auto hasEnded = [this] { return !m_analyzer->thread.isRunning(); };
    m_steps.until(hasEnded)
        .then([this, job = std::move(job)] { m_analyzer->thread.start(job); })
        .until(hasEnded);
}

void OutsideDriver::switchMux(Switching switching)
{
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

void OutsideDriver::SetMux(const Measurement &measurement)
{
    m_measurement = measurement;
    m_stage = Stage::Connected;
    m_isSwitched.reset();
    switchMux(Switching::On);
    m_steps.then([this] {
        m_isSwitched = m_mux.lastFault() == MuxFault::None;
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
        m_outcome = {SweepOutcome::Failed, FraProblem::StartFailed, FraEvent::StartFailed};
        thread.start([this] {
            if (!base::guarded(schedulerPlace, [this] { m_outcome = m_analyzer->sweep(); }))
                m_analyzer->StopIT();
        });
    }
    if (thread.isRunning()) {
        thread.tick();
        return std::nullopt;
    }
    m_stage = Stage::Free;
    m_analyzer->stopStoring();
    ResetMux();
    return m_outcome;
}

// The multiplexer is switched off in any case: it may have missed the last time.
void OutsideDriver::StopIT()
{
    if (std::exchange(m_stage, Stage::Free) == Stage::Sweeping)
        m_analyzer->thread.cancel();
    m_analyzer->stopStoring();
    run([this] { m_analyzer->StopIT(); });
    switchMux(Switching::Off);
}

void OutsideDriver::CloseIt()
{
    if (m_stage != Stage::Free)
        StopIT();
    run([this] { m_analyzer->switchOff(); });
    m_steps.finish();
}

} // namespace engine::instruments
