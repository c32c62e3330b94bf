#pragma once

#include "formation/core/settings.h"

#include <functional>

namespace formation {

// The master folder may lie in a network that doesn't answer: call this on a thread that nobody waits for.
// Copies what is new or has changed there, and never removes a local file. Returns what couldn't be copied.
using SyncProgress = std::function<void(const QString &step, int percent)>;
Result<QStringList> UpdateFromMaster(const TShellSettings &settings, const SyncProgress &show);

} // namespace formation
