#pragma once

#include "engine/base/unit.h"

#include <QtGlobal>

// What the auxiliary input boards report. `auxBoard` counts only those, from 0.
namespace engine::link {

Unit &auxRepliesUnit();

// Stores the last reply, and copies each channel's inputs into its status record.
void storeAuxStatus(int auxBoard);

inline constexpr int digitalInputsPerAuxBoard = 480;
// Inputs are counted from 0 over all boards; false for one that no board has reported.
bool isDigitalInputSet(int input);
// The inputs of the board itself, as against those of its input modules.
quint8 ownDigitalInputs(int auxBoard);

} // namespace engine::link
