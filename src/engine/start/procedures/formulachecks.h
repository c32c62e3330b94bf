#pragma once

#include "engine/start/compiler/target.h"
#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

// Refusals of texts that could never do what they are for.
namespace engine::start {

// The C-rate of its own channel.
bool namesCRate(const StepFormula &formula);

// Refuses a step, also of a called procedure, of which only a part would be run.
Refusable<void> checkLostParts(const ProcedureFile &procedure);

// Refuses a formula that can't be read. What the procedure calls is read when it is called.
Refusable<void> checkFormulas(const ProcedureFile &procedure);

// Refuses a formula, also of a called procedure, for a pulse whose levels the boards can't change.
Refusable<void> checkPulseFormulas(const ProcedureFile &procedure);

// Refuses a function, also of a called procedure, for what the boards keep at its initial value.
Refusable<void> checkFunctions(const ProcedureFile &procedure);

// Refuses a pulse, also of a called procedure, that would go on until its cell is empty.
Refusable<void> checkPulseEnds(const CompileTarget &target, const ProcedureFile &procedure);

// Refuses a formula, also of a called procedure, that names a C-rate where none was entered.
Refusable<void> checkCRate(const ProcedureFile &procedure, float rate);

// Refuses a formula, also of a called procedure, that names another rate or a size of its cell that is 0.
// Whoever only asks whether a test could start has yet to enter the mass.
Refusable<void> checkEnteredValues(int channel, const ProcedureFile &procedure, bool hasEnteredMass = true);

} // namespace engine::start
