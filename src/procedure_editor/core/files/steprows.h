#pragma once

#include "formats/procedure/steprows.h"
#include "procedure_editor/core/steps/stepinfo.h"

#include <QStringList>

// One step and its row in a procedure file.
namespace editor {

// What a step without a type is written as, so that the steps behind it are not lost.
inline constexpr char emptyStepCode[] = "  None  ";

// `number` counts from 1. Adds what it doesn't know to `unknownCodes`.
TStepInfo stepFromRow(const formats::StepParamStr &row, int number, QStringList &unknownCodes);

// Without the copies of the channel-safety ends. Entries without a type are left out, and leave no gap.
formats::StepParamStr rowFromStep(const TStepInfo &step);
formats::EndParamStr endEntry(const TStepInfo &step, int slot);

// The pieces that pulse steps share with the others.
void readGoto(const formats::EndParamStr &entry, EndSlot &end, int number);

} // namespace editor
