#pragma once

#include "engine/instruments/drivers/outside/analyzer.h"

#include <QElapsedTimer>

namespace engine::instruments {

// Unit types 3 to 6: gives an analyzer its jobs, and switches the multiplexer before and after them.
class OutsideDriver final : public FraDriver
{
public:
    // A stop and the shutdown wait for the analyzer no longer than `patience`. A step of a measurement may
    // take thirty times as long.
    OutsideDriver(std::unique_ptr<Analyzer> analyzer, Multiplexer mux,
                  std::chrono::milliseconds patience = std::chrono::seconds(20));
    ~OutsideDriver() override;

    void Update() override;
    bool isReady() const override { return !isBusy() && !m_analyzer->thread.isRunning(); }
    void SetMux(const Measurement &measurement) override;
    std::optional<bool> pollMux() override;
    SweepOutcome whyNotSwitched() const override
    {
        return m_openFailure.value_or(FraDriver::whyNotSwitched());
    }
    std::optional<SweepOutcome> measure() override;
    void StopIT() override;
    void afterRestart(int MuxChan) override;
    bool isBusy() const override { return !m_steps.isIdle(); }
    void Show() override { m_analyzer->display().Show(); }
    void CloseIt() override;

private:
    enum class Stage { Free, Recovering, MakingSafe, Connected, Sweeping };

    void start(std::function<void()> job);
    void run(std::function<void()> job);
    void awaitJob();
    bool tickUntilHung();
    void checkRest();
    void connectCell();
    void switchMux(Switching switching);
    void ResetMux();

    std::unique_ptr<Analyzer> m_analyzer;
    Multiplexer m_mux;
    const std::chrono::milliseconds m_patience;
    Measurement m_measurement;
    Stage m_stage = Stage::Free;
    bool m_mayHaveCell = false;
    bool m_mayBeLive = false; // it may have missed its stop, and would drive the next cell like the last
    bool m_isStuck = false;   // the job that runs was given up
    bool m_hasMissedStop = false;
    QElapsedTimer m_sinceLastSign; // of the job
    base::Stopwatch m_lastRecovery;
    std::optional<bool> m_isSwitched;
    std::optional<SweepOutcome> m_openFailure;
    SweepOutcome m_outcome;
    base::Sequence m_steps;
};

} // namespace engine::instruments
