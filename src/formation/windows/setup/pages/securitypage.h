/*
 * Declares the page that takes the existing password and, twice, the new one, and stores the new
 * one through the shell's system.
 */
#pragma once

#include "formation/windows/common/shell.h"

#include <QWidget>

class QLineEdit;
class QPushButton;

namespace formation {

// Changes the shell's password.
class SecurityPage : public QWidget
{
    Q_OBJECT

public:
    explicit SecurityPage(Shell &shell);

private:
    bool requireExistingPassword();
    void checkExisting();
    void setPassword();

    Shell &m_shell;
    QLineEdit *ExistPWEdit, *NewPWEdit, *ConfPWEdit;
    QPushButton *SetPWBtn;
};

} // namespace formation
