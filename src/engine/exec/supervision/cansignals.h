#pragma once

#include <set>

namespace engine::exec {

// The requests of its CAN profile that the channel's step goes by: in an end condition, a formula, or the
// limits of a waveform.
std::set<int> canRequestsOf(int channel);

} // namespace engine::exec
