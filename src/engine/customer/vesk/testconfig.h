#pragma once

#include "engine/customer/vesk/station.h"
#include "platform/result.h"

#include <optional>

// VESKTestConfig.cfg: the procedure and the rules of each Test Script #.
namespace engine::customer::vesk {

Result<std::vector<TTestConfig>> LoadTestSetup(); // a missing file has no entries
Result<void> StoreTestSetup(const std::vector<TTestConfig> &entries);

const TTestConfig *findTestConfig(const Station &station, const QString &PartNo);
// Null also when its procedure is missing, and in production for what is not released or is the engineers'.
const TTestConfig *findRunnableConfig(const Station &station, const QString &PartNo);
// The later entry of the first pair with one Test Script #.
std::optional<int> repeatedEntry(const std::vector<TTestConfig> &entries);

} // namespace engine::customer::vesk
