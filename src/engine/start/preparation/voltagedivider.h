#pragma once

#include "platform/result.h"
#include "records/forward.h"

// A test behind a voltage divider runs with the channel's voltages and powers scaled up; the channel's own
// values wait in a file until it is over.
namespace engine::start {

// Nothing happens without a divider.
Result<void> ApplyVoltageDivider(int channel);
// Nor without waiting values.
Result<void> RestoreVoltageDivider(int channel);

bool isScaledByDivider(int channel);
records::TVBChParm unscaledParameters(int channel);

} // namespace engine::start
