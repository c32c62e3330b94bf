#pragma once

#include "engine/devices/eda/edalink.h"
#include "engine/instruments/scheduler/driver.h"

namespace engine::instruments {

// Unit type 1.
class EdaDriver final : public FraDriver
{
public:
    EdaDriver() { m_board.Init(); }

    bool isReady() const override;
    bool isOutOfReach() const override;
    bool isSilent() const override;
    bool holdsBackAllUnits() const override { return m_board.Resetting(); }
    void SetMux(const Measurement &measurement) override;
    std::optional<bool> pollMux() override { return true; }
    std::optional<SweepOutcome> measure() override;
    void StopIT() override { m_board.ResetIT(); }
    void recover() override { m_board.ResetIT(); }
    bool isBusy() const override { return m_board.isSendingReset(); }
    void Show() override { m_board.Show(); }
    void CloseIt() override { m_board.CloseIt(); }

private:
    enum class Stage { Selected, Loaded, Started };

    std::optional<SweepOutcome> load();

    devices::eda::TTrevikEDAForm m_board;
    Measurement m_measurement;
    Stage m_stage = Stage::Selected;
};

} // namespace engine::instruments
