/*
 * Tells scanned label texts apart by their endings, and reads a channel number from the first
 * eight characters of a text.
 */
#include "frontend/startup/operator/labels.h"

#include "frontend/startup/state/state.h"
#include "frontend/startup/values/leadingnumber.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/numbers.h"

namespace frontend {

constexpr int digits = 8;

bool isChannelLabel(const QString &text)
{
    return text.mid(digits).startsWith(labels::channelEnding);
}

std::optional<int> channelOfLabel(const QString &text)
{
    // Only the digits before the ending are read, so "00000012.CHANNEL" gives 12, which is then
    // turned into the channel's index.
    const auto number = platform::roundTo(leadingNumber(text.left(digits)));
    return number ? channelOfShownNumber(*number) : std::nullopt;
}

bool isCommandLabel(const QString &text)
{
    return text.endsWith(labels::commandEnding);
}

} // namespace frontend
