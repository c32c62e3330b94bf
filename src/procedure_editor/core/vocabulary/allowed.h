#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// What a step may use on this system. Steps and slots count from 0.
namespace editor {

inline constexpr int anyLimitSlot = -1;

StepKinds AllowedStepTypes(int StepNum, const Steps &steps);
ModeKinds AllowedModes(StepKind type);
LimitKinds AllowedLimits(StepKind type, ModeKind mode, int LimitSlot);
EndKinds AllowedEndTypes(int StepNum, StepKind type);
Opers AllowedEndOpers(const Steps &steps, int StepNum, int EndSlot);
ReportKinds AllowedReports(StepKind type);

} // namespace editor
