#include "frontend/status/commands/vocabulary.h"

#include <map>

namespace frontend {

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
