#pragma once

#include <set>

namespace engine::exec {

// The requests of the channel's CAN profile that its step goes by: in an end condition, a formula, or the
// limits of a waveform.
std::set<int> canRequestsOf(int channel);
// The requests among them that set the current: in the function's formula, or the limits of a waveform.
std::set<int> canSetPointRequestsOf(int channel);
// Whether a signal that sets the current was never heard. Until then none may flow.
bool awaitsCanSetPoint(int channel);

} // namespace engine::exec
