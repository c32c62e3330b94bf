#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

namespace engine::start {

// Refuses the steps, in the procedure or one that it calls, that would wait for a device which this tester
// doesn't drive. They compile, but nobody would end them or watch their limits.
Refusable<void> checkDevicesAreServed(const ProcedureFile &procedure);

} // namespace engine::start
