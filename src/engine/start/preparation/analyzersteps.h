#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

// The FRA steps of a procedure and of all that it calls.
namespace engine::start {

// `name` is that of a file in the procedure folder.
Result<bool> hasAnalyzerStep(const QString &name);

// Refuses them on a channel whose analyzer can't be driven: they would wait for ever.
Refusable<void> checkAnalyzerIsDriven(int channel, const ProcedureFile &procedure);

} // namespace engine::start
