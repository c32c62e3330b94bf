#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// Each clears a field with all that depends on it, their texts and their error marks.
namespace editor {

void ClearStep(TStepInfo &step, TStepError &errors);
void ClearMode(TStepInfo &step, TStepError &errors); // and its value, the limits and the ends
void ClearModeValue(TStepInfo &step, TStepError &errors);
void ClearLimit(TStepInfo &step, TStepError &errors, int slot);
void ClearLimitValue(TStepInfo &step, TStepError &errors, int slot);
void ClearEnd(TStepInfo &step, TStepError &errors, int slot);
void ClearEndOper(TStepInfo &step, TStepError &errors, int slot); // and the value
void ClearEndValue(TStepInfo &step, TStepError &errors, int slot);
void ClearEndGoto(TStepInfo &step, TStepError &errors, int slot);
void ClearReportValue(TStepInfo &step, TStepError &errors, int slot);

// Another one clears the number, which was of the old one's quantity. What was refused stays, since it may
// fit the new one, and so do the formulas of function steps.
void changeMode(TStepInfo &step, TStepError &errors, ModeKind mode);
void changeLimit(TStepInfo &step, TStepError &errors, int slot, LimitKind limit);

// The entries behind the slot move up, with their marks, but not into the timing of a pulse.
void removeLimit(TStepInfo &step, TStepError &errors, int slot);
void removeEnd(TStepInfo &step, TStepError &errors, int slot);
void removeReport(TStepInfo &step, TStepError &errors, int slot);

// Removes the entries without a type that stand before one with a type. Leaves a pulse step alone, whose
// slots have fixed meanings.
void closeGaps(TStepInfo &step, TStepError &errors);

} // namespace editor
