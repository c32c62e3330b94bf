#include "frontend/status/commands/vocabulary.h"

#include "frontend/startup/state/state.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/texts/numbers.h"

namespace frontend {

constexpr int digits = 8;

bool isChannelLabel(const QString &text)
{
    return text.mid(digits).startsWith(u".CHANNEL");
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

std::optional<Command> commandOfLabel(const QString &text)
{
    static const std::map<QString, Command> commands = {{"CLEAR.CMD", Command::ClearChannel},
                                                        {"SUSPEND.CMD", Command::Suspend},
                                                        {"RESUME.CMD", Command::Resume},
                                                        {"STOP.CMD", Command::StopAndReset}};
    const auto found = commands.find(text);
    return found == commands.end() ? std::nullopt : std::optional(found->second);
}

} // namespace frontend
