#pragma once

#include "platform/result.h"

#include <functional>
#include <vector>

namespace engine::calibration {

enum class Files { Specifications, Combinations }; // beside chData.cfg: Ext.cfg, or combCh.cfg

// Lets `change` work on the shared records of these channels, and stores them. After a failure records and
// files are as they were.
Result<void> changeAndStore(const std::vector<int> &channels, Files files,
                            const std::function<void()> &change);

// SendCal for each. The failure names the channels whose board does not hold their values afterwards.
Result<void> sendToBoards(const std::vector<int> &channels);

// One-based, as a list for the operator.
QString channelList(const std::vector<int> &channels);

} // namespace engine::calibration
