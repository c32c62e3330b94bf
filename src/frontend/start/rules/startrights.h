#pragma once

#include "frontend/start/rules/entries.h"
#include "platform/result.h"

#include <set>

namespace frontend::start {

std::set<int> selectedChannels();
// "channel 7", or "channels 1-3, 7"
QString namesOf(const std::set<int> &channels);
// Those that Start or Jump would act on at this moment.
std::set<int> channelsStartedBy(const StartEntries &entries);

// Asks for one login at most, and names the first channel that the user may not start.
Result<void> checkStartRights(const std::set<int> &channels);

} // namespace frontend::start
