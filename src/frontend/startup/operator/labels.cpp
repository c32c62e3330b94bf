#include "frontend/startup/operator/labels.h"

#include "frontend/startup/state/state.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/texts/numbers.h"

namespace frontend {

constexpr int digits = 8;

bool isChannelLabel(const QString &text)
{
    return text.mid(digits).startsWith(u".CHANNEL");
}

bool endsChannelLabel(const QString &text)
{
    constexpr QLatin1StringView ending(".CHANNEL");
    return text.endsWith(ending) || ending.endsWith(text);
}

std::optional<int> channelOfLabel(const QString &text)
{
    const auto number = platform::roundTo(leadingNumber(text.left(digits)));
    return number ? channelOfShownNumber(*number) : std::nullopt;
}

bool isCommandLabel(const QString &text)
{
    return text.endsWith(u".CMD");
}

} // namespace frontend
