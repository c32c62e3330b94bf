#pragma once

#include "formats/procedure/steprows.h"
#include "procedure_editor/core/steps/procedure.h"

// The editor shows the channel-safety ends in step 1 only; a file repeats them in every step that takes them.
namespace editor {

// `slot` is that of the end in step 1.
bool endsOnSafetyEnd(const Steps &steps, int StepNum, int slot);

// False when the row has no room for all of them.
bool appendSafetyEnds(const Steps &steps, int StepNum, formats::StepParamStr &row);
// Removes what saving puts back, and nothing else.
void RemoveChanSafetyEnds(Procedure &procedure);

} // namespace editor
