#pragma once

#include "formation/windows/common/shell.h"

#include <QMainWindow>

class QPlainTextEdit;

namespace formation {

// Events.log as it is when the window opens.
class TEventViewForm : public QMainWindow
{
    Q_OBJECT

public:
    TEventViewForm(Shell &shell, QWidget *parent);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void load();
    void deleteLog();

    Shell &m_shell;
    QPlainTextEdit *EventsMemo;
};

} // namespace formation
