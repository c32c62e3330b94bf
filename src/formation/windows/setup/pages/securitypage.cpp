/*
 * Changes the shell's password after asking for the existing one. The existing password is checked
 * as soon as its field is left, for an early message, and again in setPassword(), which decides.
 * Only the hash of the new password goes into the settings, by way of a changed copy that is
 * passed to SetIni().
 */
#include "formation/windows/setup/pages/securitypage.h"

#include "formation/windows/setup/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace formation {

SecurityPage::SecurityPage(Shell &shell) : m_shell(shell)
{
    auto *form = new widgets::Form;
    ExistPWEdit = form->add("&Existing password:", widgets::secretField("ExistPWEdit"));
    NewPWEdit = form->add("&New password:", widgets::secretField("NewPWEdit"));
    ConfPWEdit = form->add("&Confirm password:", widgets::secretField("ConfPWEdit"));
    SetPWBtn = form->add({}, widgets::button("SetPWBtn", "Set &Password", [this] { setPassword(); }));
    for (QLineEdit *field : {ExistPWEdit, NewPWEdit, ConfPWEdit})
        field->setPlaceholderText("********");
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(widgets::row({form, widgets::stretch}));
    layout->addStretch();

    connect(ExistPWEdit, &QLineEdit::editingFinished, this, &SecurityPage::checkExisting);
    connect(NewPWEdit, &QLineEdit::returnPressed, ConfPWEdit, [this] { ConfPWEdit->setFocus(); });
    connect(ConfPWEdit, &QLineEdit::returnPressed, SetPWBtn, [this] { SetPWBtn->setFocus(); });
}

bool SecurityPage::requireExistingPassword()
{
    // Holds an error if the check itself failed. That is reported here and counts as not right.
    const Result<bool> isRight = isShellPassword(m_shell.settings(), ExistPWEdit->text());
    if (!isRight)
        complain(isRight.error());
    return isRight && *isRight;
}

// Enter and leaving the field alike.
void SecurityPage::checkExisting()
{
    if (!ExistPWEdit->isModified())
        return;
    ExistPWEdit->setModified(false); // one message for one text
    // With Enter the field still has the focus; when it is left, the focus is gone already. Asked
    // before a message can take the focus away. Only after Enter does the focus move on to the new
    // password.
    const bool isEntered = ExistPWEdit->hasFocus();
    if (!requireExistingPassword())
        inform("Wrong password");
    else if (isEntered)
        NewPWEdit->setFocus();
}

void SecurityPage::setPassword()
{
    const QString password = NewPWEdit->text();
    // The existing password is checked last, and only if the new one isn't empty and was typed the
    // same twice.
    if (password.isEmpty() || password != ConfPWEdit->text() || !requireExistingPassword()) {
        inform("Password not changed. Wrong input");
        ExistPWEdit->setFocus();
    } else {
        const QString hashed = passwords::hash(password); // takes a moment
        TShellSettings changed = m_shell.settings();
        changed.Password = hashed;
        if (const auto stored = m_shell.system().SetIni(changed); !stored)
            complain(stored.error());
        else
            inform("Password sucessfully changed");
    }
    // After success and failure alike, so no password stays in the fields.
    for (QLineEdit *field : {ExistPWEdit, NewPWEdit, ConfPWEdit})
        field->clear();
}

} // namespace formation
