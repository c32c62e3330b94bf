#pragma once

#include "records/fields.h"

#include <optional>
#include <utility>

namespace records {

// On system type 1 the record that ends a step lies some mV beyond its end, and stays the channel's status
// until the board's next one. A step may end at its safe voltage, so that record alone is no fault. A board
// may also keep GOTO_byte1 while a step runs: its cell is judged with the step's next record.
class EndedStep
{
public:
    // Of a status that is beyond a safe voltage: whether the next one is to judge that.
    bool isDoubtful(const auto &status)
    {
        if (status.GOTO_byte1 == 0)
            return false;
        const auto stepTime = i64(status.step_time), begin = i64(status.test_time) - stepTime;
        if (std::exchange(m_begin, begin) != begin)
            m_stepTime = stepTime;
        return m_stepTime == stepTime;
    }

private:
    std::optional<i64> m_begin; // of the step, by the test's time
    i64 m_stepTime = 0;         // of its first such record
};

} // namespace records
