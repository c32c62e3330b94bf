#pragma once

#include "records/samevisit.h"

#include <optional>

namespace records {

// On system type 1 the record that ends a step lies some mV beyond its end, and stays the channel's status
// until the board's next one. A step may end at its safe voltage, so that record alone is no fault. A board
// may also keep GOTO_byte1 while a step runs: its cell is judged with the step's next record.
class EndedStep
{
public:
    // Of each status of a running channel: whether the next one is to judge that it is beyond a safe voltage.
    bool noteWhetherDoubtful(const auto &status, bool isBeyond)
    {
        if (!isBeyond || status.GOTO_byte1 == 0) {
            m_first.reset();
            return false;
        }
        const Moment now{status.Step, i64(status.test_time), i64(status.step_time)};
        if (!m_first || !isSameVisit(*m_first, now))
            m_first = now;
        return m_first->step_time == now.step_time;
    }

private:
    struct Moment {
        u8 Step;
        i64 test_time, step_time;
    };
    std::optional<Moment> m_first; // of the step that was beyond it, since one was not
};

} // namespace records
