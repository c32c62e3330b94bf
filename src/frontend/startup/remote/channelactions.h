#pragma once

#include "frontend/startup/engine/channelcommands.h"
#include "records/position.h"

// What both the shared block and the request folder do to a channel.
namespace frontend {

void suspendRemotely(int channel);

// Starts the selected channel `request.subChNr`. A start that the engine refuses leaves it available, so that
// no later start takes it along. `procedure` has no extension.
void startRemotely(const StartRequest &request, const QString &procedure, const QString &testName);

} // namespace frontend
