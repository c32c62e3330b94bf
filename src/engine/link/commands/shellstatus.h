#pragma once

#include "records/status.h"

// What the formation shell sees and sets in the shared block, where it outlasts the tester program.
namespace engine::link {

// All zeros when the front end has no block open.
records::chInfoType sharedChannelStatus(int channel);
void publishChannelStatus(int channel, const records::chInfoType &status);

// The outputs close the contacts of a tray's cells. A board loses them with its power.
void renewShellOutputs();
bool awaitsShellOutputs(int board);
quint64 shellOutputDelayMs(); // until the contacts have moved

} // namespace engine::link
