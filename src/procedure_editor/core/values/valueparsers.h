#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// Typed texts into a step, read as the codes beside the value demand. A text that is refused gives false and
// leaves the number 0, the marker `rejectedValue` and the text itself; an empty one gives false and no value.
namespace editor {

bool ParseModeValue(QStringView text, TStepInfo &step);
bool ParseLimitValue(QStringView text, TStepInfo &step, int slot);
bool ParseEndValue(QStringView text, TStepInfo &step, int slot);
bool ParseReportValue(QStringView text, TStepInfo &step, int slot);

// What is left of a text that is refused.
void RefuseModeValue(const QString &text, TStepInfo &step);
void RefuseLimitValue(const QString &text, TStepInfo &step, int slot);

// A step number up to `highestNumber`, 0 for none, or a tray action. A refused text goes to ErrGoto and
// leaves the target as it was.
bool ParseGoto(QStringView text, TStepInfo &step, int slot, int highestNumber);

} // namespace editor
