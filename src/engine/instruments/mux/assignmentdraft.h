#pragma once

#include "engine/instruments/scheduler/assignment.h"

namespace engine::instruments {

// The scheduler's assignment while it is being edited: a row for each mux channel of each unit.
class AssignmentDraft
{
public:
    struct Row {
        int FRANum, MuxChan, TestChan;
    };

    AssignmentDraft();

    const std::vector<Row> &rows() const { return m_rows; }
    QString controllerText(int row) const;

    bool mayChange(int row) const;
    // Those without a test that no other row has.
    std::vector<int> channelsFor(int row) const;
    bool change(int row, int TestChan);
    bool mayOperateByHand(int FRANum) const;

    Result<void> apply() const;

private:
    std::vector<Row> m_rows;
};

} // namespace engine::instruments
