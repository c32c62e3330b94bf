#pragma once

#include "engine/base/unit.h"

// A client's stop. The load of a procedure would undo it, so a channel that is on its way to a start, a
// subroutine or the next test of its regime is stopped again as soon as it runs.
namespace engine::remote {

Unit &stopsUnit();

void stopForClient(int channel);
// The client has thought better of it.
void forgetStop(int channel);

} // namespace engine::remote
