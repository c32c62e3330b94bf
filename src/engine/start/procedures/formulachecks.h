#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

// Refusals of formulas that could never do what they are for.
namespace engine::start {

// Refuses a formula that can't be read. What the procedure calls is read when it is called.
Refusable<void> checkFormulas(const ProcedureFile &procedure);

} // namespace engine::start
