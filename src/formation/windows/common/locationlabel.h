#pragma once

#include "platform/texts/numbers.h"

namespace formation {

// What stands on the label of a tray location behind its number.
inline constexpr QLatin1StringView locationEnding(".TrayLoc");

inline std::optional<int> TrayPosNoOn(const QString &label)
{
    return platform::parseInt(label.chopped(locationEnding.size()));
}

} // namespace formation
