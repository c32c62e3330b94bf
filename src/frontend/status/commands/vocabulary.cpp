#include "frontend/status/commands/vocabulary.h"

#include "labels/vocabulary/labeltexts.h"

#include <map>

namespace frontend {

std::optional<Command> commandOfLabel(const QString &text)
{
    static const std::map<QString, Command> commands = {{"CLEAR", Command::ClearChannel},
                                                        {"SUSPEND", Command::Suspend},
                                                        {"RESUME", Command::Resume},
                                                        {"STOP", Command::StopAndReset}};
    const auto found = commands.find(labels::payloadOf(text, labels::commandEnding).value_or(QString()));
    return found == commands.end() ? std::nullopt : std::optional(found->second);
}

} // namespace frontend
