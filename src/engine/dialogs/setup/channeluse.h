#pragma once

#include <vector>

// Taking channels out of service, and back into it.
namespace engine::dialogs {

bool isOutOfUse(int channel);
// A high-power board is reset for the change, so all of its channels have to be idle.
bool mayChangeUse(int channel);
// A high-power board keeps one channel in use. `outOfUse` has an element for each channel.
bool leavesBoardEmpty(const std::vector<bool> &outOfUse, int channel);

// Returns the channels that could not be changed, because something has been started meanwhile.
std::vector<int> changeUse(const std::vector<bool> &outOfUse);

} // namespace engine::dialogs
