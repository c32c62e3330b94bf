#pragma once

#include "controls/groupbox.h"
#include "controls/spinedit.h"
#include "frontend/start/rules/entries.h"
#include "frontend/startup/files/restartpoint.h"
#include "records/forward.h"

#include <map>

class QGridLayout;

namespace frontend::start {

using LoopCounts = std::array<int, 4>;

// Where in its procedure a test begins: step, times, cycle, remaining loops, capacity and energy.
class Counters : public controls::GroupBoxX
{
public:
    Counters();

    // The last step of a procedure is its end, and can't be chosen.
    void reset(int stepCount);
    // `exact`: capacity and energy keep all their digits, as a running test needs them.
    void showPoint(const RecordValues &values, bool exact);
    // Those of another place for the test to go on from. What was typed stays, and so does the step.
    void offer(const RecordValues &values, bool exact);
    void showLoops(const LoopCounts &counts);
    // For a jump, which takes everything else from the running test.
    void offerLoopsOnly(bool only);

    void fill(records::TAdvancedStartData &record) const;
    std::vector<TypedNumber> numbers() const;

    controls::SpinEditX *const StepSpinEdit = new controls::SpinEditX("StepSpinEdit");

private:
    using Texts = std::map<QLineEdit *, QString>;

    Texts textsOf(const RecordValues &values, bool exact) const;
    void show(const Texts &texts);
    template<typename Field>
    Field *place(int row, int column, const QString &caption, Field *field);

    QGridLayout *m_grid;
    QLineEdit *TestTimeEdit, *StepTimeEdit, *CapacityEdit, *EnergyEdit;
    controls::SpinEditX *CycleSpinEdit;
    std::array<controls::SpinEditX *, 4> LoopSpinEdit{};
    Texts m_shown; // by the program, so that any other text is the operator's
};

} // namespace frontend::start
