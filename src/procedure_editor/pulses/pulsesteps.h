#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/pulses/pulsetable.h"

// Between the steps of a pulse and its table. `ActiveStep` is a two-level pulse step, or the Do, a level or
// the Loop of a multi-level pulse.
namespace editor {

// Into a table that is new but for its unit and BrdSpdChanged. Returns what the user is to be told, if
// anything.
QString loadPulse(const Steps &steps, int ActiveStep, PulseTable &table);

// In the form that the table has now, in place of the pulse's present steps. A failure changes nothing.
Result<void> storePulse(const PulseTable &table, Procedure &procedure, int ActiveStep);

// The Do and the Loop of a multi-level pulse; twice the step itself for any other.
struct PulseExtent {
    int StartingPulseStep;
    int EndingPulseStep;

    int levels() const { return std::max(EndingPulseStep - StartingPulseStep - 1, 0); }
};
PulseExtent extentOfPulse(const Steps &steps, int ActiveStep);

// Whether other steps stand between the Do and the Loop, or one of the two is missing. A level without either
// is the first of a new pulse.
bool isPulseBroken(const Steps &steps, int ActiveStep);

} // namespace editor
