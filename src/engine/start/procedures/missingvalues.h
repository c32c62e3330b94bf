#pragma once

#include "engine/start/procedures/calltree.h"
#include "engine/start/request/refusal.h"

// What a procedure, with all that it calls, goes by although its channel lacks it: CAN signals that the
// profile doesn't have, or registers, inputs and chambers.
namespace engine::start {

// Refuses set points that need it: they would drive the cell by nothing.
Refusable<void> checkSetPointValues(int channel, const ProcedureFile &procedure);

// Tells the operator what else does, such as ends that never come, and which user library is missing.
void tellMissingValues(const QString &name, const QByteArray &procedure, const std::vector<int> &channels);

} // namespace engine::start
