#pragma once

#include "engine/start/files/section/section.h"

// What a section says about the channel's smart battery and its CAN link.
namespace engine::start {

void addSmartBatteryHeader(Section &section, int channel);
void addSmartBatterySettings(Section &section, int channel);
// Only the first section of a file holds a copy; later ones point to that.
void addCANProfile(Section &section, int channel);

} // namespace engine::start
