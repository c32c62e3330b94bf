/*
 * Translates the command words on labels into commands, and builds the pattern that finds labels
 * of channels and of these commands. Both use the same table, so a word added there is found and
 * understood alike.
 */
#include "frontend/status/commands/vocabulary.h"

#include "labels/vocabulary/labeltexts.h"

#include <map>

namespace frontend {
namespace {

const std::map<QString, Command> &labelledCommands()
{
    static const std::map<QString, Command> commands = {{"CLEAR", Command::ClearChannel},
                                                        {"SUSPEND", Command::Suspend},
                                                        {"RESUME", Command::Resume},
                                                        {"STOP", Command::StopAndReset}};
    return commands;
}

} // namespace

std::optional<Command> commandOfLabel(const QString &text)
{
    // The keys are upper case and compared exactly. Text without the command ending is looked up
    // as an empty word, which is no key.
    const auto found =
        labelledCommands().find(labels::payloadOf(text, labels::commandEnding).value_or(QString()));
    return found == labelledCommands().end() ? std::nullopt : std::optional(found->second);
}

const QRegularExpression &channelCodes()
{
    static const QRegularExpression codes = [] {
        QStringList names;
        for (const auto &[name, command] : labelledCommands())
            names << name;
        // Up to eight digits may precede the channel ending, and none will do as well. The endings
        // are escaped so that their characters are matched literally.
        return QRegularExpression(QString("\\d{0,8}%1|(%2)%3")
                                      .arg(QRegularExpression::escape(QString(labels::channelEnding)),
                                           names.join(u'|'),
                                           QRegularExpression::escape(QString(labels::commandEnding))),
                                  QRegularExpression::CaseInsensitiveOption);
    }();
    return codes;
}

} // namespace frontend
