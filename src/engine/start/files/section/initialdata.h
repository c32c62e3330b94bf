#pragma once

#include "engine/start/files/section/section.h"

namespace engine::start {

inline constexpr int tareKind = 10; // of Initialization_Screen and AddInitInfo

// What the operator entered at the start, of the kind that the channel's AddInitInfo names.
void addInitialData(Section &section, int channel);

// Takes the present readings of the channel's pressure inputs as their zero.
void FillTareInitialData(int channel);

} // namespace engine::start
