#pragma once

#include "engine/instruments/drivers/outside/analyzer.h"

namespace engine::instruments {

// Unit types 3 to 6: gives an analyzer its jobs, and switches the multiplexer before and after them.
class OutsideDriver final : public FraDriver
{
public:
    OutsideDriver(std::unique_ptr<Analyzer> analyzer, Multiplexer mux);
    ~OutsideDriver() override;

    bool isReady() const override { return !isBusy(); }
    void SetMux(const Measurement &measurement) override;
    std::optional<bool> muxResult() override { return m_isSwitched; }
    std::optional<SweepOutcome> measure() override;
    void StopIT() override;
    void afterRestart() override { ResetMux(); }
    bool isBusy() const override { return !m_steps.isIdle(); }
    void Show() override { m_analyzer->display().Show(); }
    void CloseIt() override;

private:
    enum class Stage { Free, Connected, Sweeping };

    void run(std::function<void()> job);
    void switchMux(Switching switching);
    void ResetMux();

    std::unique_ptr<Analyzer> m_analyzer;
    Multiplexer m_mux;
    Measurement m_measurement;
    Stage m_stage = Stage::Free;
    bool m_mayHaveCell = true; // until this program has switched the multiplexer off
    std::optional<bool> m_isSwitched;
    SweepOutcome m_outcome; // the sweep's thread writes it; read once that has ended
    devices::fra::Sequence m_steps;
};

} // namespace engine::instruments
