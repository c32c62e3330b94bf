#pragma once

#include "engine/start/request/request.h"

namespace engine::dialogs {

// Starts this channel and no other; the start routine tells the operator of a refusal. A channel that it
// refuses is available again, or the next start would take it along under another cell's name.
void startOneChannel(int channel, const StartRequest &request);

} // namespace engine::dialogs
