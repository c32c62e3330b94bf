#pragma once

#include "formats/procedure/steprows.h"
#include "procedure_editor/core/steps/stepinfo.h"

#include <QStringList>

// A file holds a pulse's levels, times and settings in entries that look like ends and reports, and its
// voltage end as a limit.
namespace editor {

// Into a step that has its type, mode and value. Returns the codes that have no place in a pulse.
QStringList readPulse(const formats::StepParamStr &row, TStepInfo &step, int number);
void writePulse(const TStepInfo &step, formats::StepParamStr &row);

} // namespace editor
