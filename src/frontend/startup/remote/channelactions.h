#pragma once

#include "frontend/startup/engine/channelcommands.h"

// What programs beside the tester do to a channel.
namespace frontend {

// The engine would tell the operator why it resumes nothing, and clients may ask each second.
void resumeRemotely(int channel);

// Starts the selected channel `request.subChNr`. A start that the engine refuses leaves it available, so that
// no later start takes it along. `procedure` has no extension.
void startRemotely(const StartRequest &request, const QString &procedure, const QString &testName);

} // namespace frontend
