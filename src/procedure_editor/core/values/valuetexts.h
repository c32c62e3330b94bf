#pragma once

#include "procedure_editor/core/steps/stepinfo.h"
#include "procedure_editor/core/values/numbertexts.h"

// The values of a step as texts. A rejected value is given back as it was typed.
//
// Below the NG system the engine reads 8 characters of a set point, limit or report and 16 of an end. Numbers
// lose decimals until they fit, in the cell as in the file; one that can't fit, or would become 0, is
// illegal.
namespace editor {

QString ModeValueText(const TStepInfo &step, TextFor use = TextFor::Cell);
QString LimitValueText(const TStepInfo &step, int slot, TextFor use = TextFor::Cell);
QString EndValueText(const TStepInfo &step, int slot, TextFor use = TextFor::Cell);
QString ReportValueText(const TStepInfo &step, int slot, TextFor use = TextFor::Cell);
QString GotoText(const TStepInfo &step, int slot); // "005"; empty without a GOTO

QString EndValueFileText(const TStepInfo &step, int slot);
QString ReportValueFileText(const TStepInfo &step, int slot);
QString GotoFileText(const TStepInfo &step, int slot); // "000" without a GOTO

// Whether an outside library computes the set point, and with it the limits.
bool isExternal(const TStepInfo &step);

// For the syntax check. `CheckedProcName` is the file of the procedure, which must not call itself.
bool IsModeValueValid(const TStepInfo &step, const QString &CheckedProcName);
bool IsLimitValueValid(const TStepInfo &step, int slot);
bool IsEndValueValid(const TStepInfo &step, int slot);
bool IsReportValueValid(const TStepInfo &step, int slot);

} // namespace editor
