#include "engine/instruments/drivers/eda/edadriver.h"

#include "engine/base/events/guard.h"
#include "engine/instruments/drivers/inhousestatus.h"

namespace engine::instruments {

bool EdaDriver::isReady() const
{
    return isIdle(m_board.status()) && m_board.isAtRest();
}

bool EdaDriver::isOutOfReach() const
{
    return instruments::isOutOfReach(m_board.status());
}

bool EdaDriver::isSilent() const
{
    return m_board.status().CommStatus == devices::fra::Comm::NoReply;
}

void EdaDriver::SetMux(const Measurement &measurement)
{
    m_measurement = measurement;
    m_stage = Stage::Selected;
    m_board.SetMux(measurement.TestChan, measurement.MuxChan);
}

std::optional<SweepOutcome> EdaDriver::load()
{
    const Result<bool> loaded = m_board.LoadTest(m_measurement.MuxChan, m_measurement.FRAProcName);
    if (!loaded) {
        base::reportFailure(schedulerPlace, loaded.error(), m_measurement.TestChan);
        m_board.ResetIT();
        return SweepOutcome{SweepOutcome::Failed, FraProblem::StartFailed, FraEvent::StartFailed};
    }
    if (*loaded)
        m_stage = Stage::Loaded;
    return std::nullopt;
}

std::optional<SweepOutcome> EdaDriver::measure()
{
    if (m_stage == Stage::Selected)
        return load();
    if (m_stage == Stage::Loaded) {
        if (m_board.StartTest())
            m_stage = Stage::Started;
        return std::nullopt;
    }
    // A board that has lost its power comes back idle, and would never end the sweep.
    if (m_board.status().CommStatus == devices::fra::Comm::Download)
        return SweepOutcome{SweepOutcome::Failed, FraProblem(m_board.status().MachineProblemCode),
                            FraEvent::StoppedWithProblem};
    const std::optional<SweepOutcome> outcome = outcomeOf(m_board.status());
    if (outcome && (outcome->kind != SweepOutcome::Failed || outcome->problem == FraProblem::NoReply))
        m_board.ResetIT();
    return outcome;
}

} // namespace engine::instruments
