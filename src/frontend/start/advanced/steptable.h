#pragma once

#include "platform/result.h"
#include "records/forward.h"
#include "records/procedures/stepparam.h"

#include <set>
#include <vector>

namespace frontend::start {

// A procedure as the advanced panel shows it: for each step a block of as many rows as it has limits, ends or
// reports. Steps count from 1 and rows from 0.
class StepTable
{
public:
    enum Column {
        Step,
        Type,
        Mode,
        Val,
        LimitMode,
        LimitVal,
        EndType,
        Op,
        EndVal,
        Goto,
        RptType,
        RptVal,
        Opt
    };

    StepTable() = default;
    // `records` begins with the procedure's header.
    explicit StepTable(std::vector<records::StepParam> records);

    int rowCount() const { return int(m_rows.size()); }
    int stepCount() const { return std::max(int(AdvProcSteps.size()) - 1, 0); }
    bool hasStep(int step) const { return step >= 1 && step <= stepCount(); }
    int stepAt(int row) const { return m_rows.at(row).step; }
    int firstRowOf(int step) const;
    const records::StepParam &record(int step) const { return AdvProcSteps.at(step); }
    QString text(int row, Column column) const;

    // A records::StepKind; Unknown also for a step that the procedure doesn't have.
    int kindOf(int step) const;
    // For each level the first step of the loop that the step is in; 0 outside. A loop's last step is still
    // inside it.
    std::array<int, 4> loopsAround(int step) const;
    bool isInsideLoop(int step) const { return loopsAround(step) != std::array<int, 4>(); }

    bool isEditable(int row, Column column) const;
    // Takes a set point or a limit that the channel can run and that fits the step's eight characters.
    Result<void> edit(int row, Column column, const QString &typed, const records::TVBChParm &channel);
    const std::set<int> &editedSteps() const { return m_edited; }
    bool hasStepsOf(const StepTable &other) const;

private:
    struct Row {
        int step;
        int line; // within the block
    };

    std::vector<records::StepParam> AdvProcSteps;
    std::vector<Row> m_rows;
    std::set<int> m_edited;
};

} // namespace frontend::start
