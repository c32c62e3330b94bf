#pragma once

#include "engine/customer/vesk/station.h"

// Each channel owns a byte of outputs on the first auxiliary board, four channels to a group.
namespace engine::customer::vesk {

inline constexpr int channelsPerGroup = 4;
using GroupOutputs = std::array<quint8, channelsPerGroup>;

void SendGroupOutputs(const Station &station, int channel);
// By the note of the step that the channel has entered. Returns whether it says something about them.
bool setOutputs(Station &station, int channel, const QString &note);
void updatePassSignals(Station &station);
// Groups count from 1; those beyond the channels' are only sent.
void forceOutputs(Station &station, int group, GroupOutputs ports);

} // namespace engine::customer::vesk
