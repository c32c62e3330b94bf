#pragma once

#include "procedure_editor/core/steps/procedure.h"

namespace editor {

// With the rest step that the settings ask for; counts as unchanged.
Procedure newProcedure();

// Gives the step its type with the defaults that go with it, and drops what the type doesn't allow. A
// sub-routine or waveform gets the rest that must follow it; without room for that nothing changes. A type
// that the step had before, with no other edit in between, brings it back as it was.
Result<void> setStepType(Procedure &procedure, int index, StepKind type);

// Of the step as it is, or the defaults of its type while it has none.
StepOptions optionsFor(const Steps &steps, int index);

// A waveform leaves room for 125 steps only.
Result<void> checkAllStepsFit(const Steps &steps);

} // namespace editor
