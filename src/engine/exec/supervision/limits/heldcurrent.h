#pragma once

#include "engine/exec/supervision/pass.h"

// A function whose CAN signals have not come yet gets no current: the number with which its step begins may
// be more than the pack allows.
namespace engine::exec {

// At once, whenever the step's function is due.
bool mustHoldCurrent(const Pass &pass);

// The loaded step itself, where its function may set another one.
bool getsNoCurrent(const THandleProcData &data);

// Holds it once, until set points are sent. Without its ends, since one on a low current would take the
// channel to the next step.
void holdCurrent(Pass &pass);

} // namespace engine::exec
