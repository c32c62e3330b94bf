#pragma once

#include "engine/start/files/section/section.h"

// What a section says about the channel's smart battery and its CAN link.
namespace engine::start {

void addSmartBatteryHeader(Section &section, int channel);
void addSmartBatterySettings(Section &section, int channel);
// With the other copies of a test: its profile may be renamed before the next file of its regime begins.
void keepCANProfile(int channel);
QByteArray keptCANProfile(int channel); // empty without one
// One section of a file holds a copy, mostly the first; later ones point to that.
void addCANProfile(Section &section, int channel);

} // namespace engine::start
