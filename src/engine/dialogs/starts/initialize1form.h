#pragma once

#include "engine/base/unit.h"

// "Test Initialization": on initialization screens 1 and 6 the operator has the last word on each channel.
namespace engine::dialogs {

Unit &initialize1Unit();

void DisplayIt(bool UsePR);
// Whether the window holds the channel's start back.
bool ChanShown(int channel);

} // namespace engine::dialogs
