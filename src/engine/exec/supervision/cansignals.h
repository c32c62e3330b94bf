#pragma once

#include <set>

namespace engine::exec {

// The requests of its CAN profile that the channel's step goes by: in an end condition, a formula, or the
// limits of a waveform.
std::set<int> canRequestsOf(int channel);
// Those of them that set its current: in the function's formula, or the limits of a waveform.
std::set<int> canSetPointRequestsOf(int channel);
// Whether one of these was never heard. Until then no current may flow.
bool awaitsCanSetPoint(int channel);

} // namespace engine::exec
