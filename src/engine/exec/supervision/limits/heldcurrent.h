#pragma once

#include "engine/exec/supervision/pass.h"

// A function whose CAN signals have not come yet gets no current: the number with which its step begins may
// be more than the pack allows.
namespace engine::exec {

// Whether the current must be held now. Asked whenever the step's function is due.
bool mustHoldCurrent(const Pass &pass);

// Whether the loaded step itself gets none. Its function may set another one.
bool getsNoCurrent(const THandleProcData &data);

// Holds the current once, until set points are sent. The step loses its ends meanwhile, since one on a low
// current would take the channel to the next step.
void holdCurrent(Pass &pass);

} // namespace engine::exec
