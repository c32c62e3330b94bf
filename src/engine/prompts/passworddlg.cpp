#include "engine/prompts/passworddlg.h"

#include "engine/base/state/shared.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

namespace engine::prompts {

std::optional<QString> askPassword(QWidget *parent)
{
    widgets::Dialog dialog("TPasswordDlg", "Password Dialog", parent);
    dialog.add(widgets::label("PromptLabel", "Enter password:"));
    QLineEdit *password = dialog.add(widgets::secretField("Password"));
    password->setText(QString(10, u' '));
    password->selectAll();
    password->setFocus();
    dialog.addOkCancel();
    return widgets::runModal(dialog) ? std::optional(password->text()) : std::nullopt;
}

bool matchesSetting(const passwords::Setting &setting, const QString &typed)
{
    const Result<bool> matches = passwords::matchesSetting(base::systemFile(u"System.ini"), setting, typed);
    if (!matches)
        platform::notify({.text = matches.error(), .severity = platform::Severity::Error});
    return matches.value_or(false);
}

bool askServicePassword(QWidget *parent)
{
    const std::optional<QString> typed = askPassword(parent);
    return typed && matchesSetting(passwords::customerService, *typed);
}

} // namespace engine::prompts
