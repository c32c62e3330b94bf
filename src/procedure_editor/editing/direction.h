#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

#include <QStringList>

// Where a step takes the voltage, and which of its ends lie there.
namespace editor {

enum class Direction { None, Up, Down };
Direction directionOf(const TStepInfo &step);
Direction directionOf(Oper oper); // in which a voltage meets it

// An end of time, charge, current, power or voltage that the step comes to unless something is wrong.
bool isInOrdinaryCourse(const TStepInfo &step, const EndSlot &end);

QString textOfEnd(const Steps &steps, int index, int slot); // "Voltage >= 4.2", in quotation marks

// Another type or other options: clears the operators that no longer lead to their ends, and the values of
// voltage limits that belong to the other direction. The syntax check asks for new ones.
void leaveOtherDirection(TStepInfo &step, TStepError &errors, const TStepInfo &before);

// Another type of end: clears an operator that was chosen for the old one, unless the step leads to the new
// one by it.
void dropOperOfOtherType(TStepInfo &step, TStepError &errors, int slot);

// A sentence for each step that leads away from the voltages that are to end it, or that waits for its
// constant current to fall. A limit of its time or temperature doesn't make up for such an end, nor does a
// guard that stops the test, such as a pressure.
QStringList unreachedEnds(const Steps &steps);

} // namespace editor
