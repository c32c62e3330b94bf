#pragma once

#include "procedure_editor/check/marks.h"
#include "procedure_editor/core/steps/procedure.h"

// The rules of the syntax check. A later rule's mark replaces an earlier one's.
namespace editor {

// The steps under check. Rules may look beyond both ends of the procedure: they find empty steps there, and
// what they mark there is dropped.
class CheckedSteps
{
public:
    explicit CheckedSteps(Procedure &procedure)
        : m_procedure(procedure), m_last(ProcedureSteps(procedure.StepInfo))
    {}

    int last() const { return m_last; }
    const Steps &all() const { return m_procedure.StepInfo; }
    const TStepInfo &operator[](int index) const { return holds(index) ? all()[index] : m_nothing; }
    StepKind type(int index) const { return (*this)[index].StepType; }
    TStepError &marks(int index) { return holds(index) ? m_procedure.StepError[index] : m_dropped; }

private:
    bool holds(int index) const { return index >= 0 && index <= m_last; }

    Procedure &m_procedure;
    int m_last;
    TStepInfo m_nothing;
    TStepError m_dropped;
};

void checkLoopPairs(CheckedSteps &steps);
void checkFields(CheckedSteps &steps, int StepNum, const QString &CheckedProcName);
void checkGotos(CheckedSteps &steps);
void checkEndCounts(CheckedSteps &steps);
void checkCalls(CheckedSteps &steps); // sub-routines and waveforms between their rests
void checkDeviceIntervals(CheckedSteps &steps);
void checkPulses(CheckedSteps &steps);
void checkLevelProfiles(CheckedSteps &steps); // EMLP and AMLP

void checkTesterRules(CheckedSteps &steps); // not on the NG system

// On the NG system only.
TProcErrors countBoardEntries(const CheckedSteps &steps);
void checkShortSteps(CheckedSteps &steps);

struct BoardCapacity {
    int ends;
    int reports;
};
BoardCapacity capacityOfBoard(int CtrlBoardType);

} // namespace editor
