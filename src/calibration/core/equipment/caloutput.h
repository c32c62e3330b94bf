#pragma once

#include "calibration/core/link/commands.h"
#include "calibration/core/steps.h"

namespace calibration {

// The outputs of a run. A board that the run hasn't driven just before gets time to settle.
class CalOutput
{
public:
    CalOutput(const Tester &tester, Commands &commands) : m_tester(tester), m_commands(commands) {}

    void restart() { m_board.reset(); }
    // The sign doesn't matter. Ends at the first order that isn't obeyed.
    void SetCalOutput(Sequence &steps, int channel, bool charges, int range, double amperes, Done done,
                      ControlType control = ControlType::ConstantOutput);

private:
    const Tester &m_tester;
    Commands &m_commands;
    std::optional<int> m_board;
};

} // namespace calibration
