#pragma once

#include "engine/start/files/section/section.h"

namespace engine::start {

inline constexpr int tareKind = 10; // of Initialization_Screen and AddInitInfo

// What the operator entered at the start, of the kind that the channel's AddInitInfo names.
void addInitialData(Section &section, int channel);

// As a data file holds it. The next start's takes its place, also while this one waits for its turn.
QByteArray enteredInitialData(int kind);

// A start that outlives the program finds it beside the copy of its procedure.
void keepInitialData(int channel);
void takeUpInitialData(int channel);

// Takes the present readings of the channel's pressure inputs as their zero.
void FillTareInitialData(int channel);

} // namespace engine::start
