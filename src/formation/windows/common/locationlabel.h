/*
 * Parses the number before a location label's ending; the label must not be shorter than that.
 */
#pragma once

#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/numbers.h"

namespace formation {

using labels::locationEnding;

inline std::optional<int> TrayPosNoOn(const QString &label)
{
    return platform::parseInt(label.chopped(locationEnding.size()));
}

} // namespace formation
