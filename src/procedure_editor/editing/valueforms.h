#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

namespace editor {

// A value of one form, read as another, would mean something else: a register's address an auxiliary input, a
// pattern of bits 0 V.
enum class ValueForm { None, RegisterNumber, RegisterBits, Time, Number, Text, Bits };

ValueForm valueFormOf(const EndSlot &end);
ValueForm valueFormOf(const ReportSlot &report);

// For a value that was entered beside another operator: "<d1" waits for a fall, the others for a size.
void giveSlopeItsSign(EndSlot &end);

} // namespace editor
