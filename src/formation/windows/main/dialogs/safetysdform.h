#pragma once

#include "formation/windows/common/shell.h"
#include "widgets/windows/dialog.h"

#include <QTimer>

class QLineEdit;
class QPlainTextEdit;

namespace formation {

// Counts down while the UPS runs on batteries, and then suspends every channel.
class TSafetySDForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSafetySDForm(Shell &shell, QWidget *parent);

    // A countdown that runs goes on.
    void StartSD(const QString &reason);
    void StopSD(); // the power is back

private:
    void countDown();
    void shutDown();

    Shell &m_shell;
    QTimer SDTimer;
    int SDTimeRemaining = 0; // seconds
    QPlainTextEdit *DescMemo;
    QLineEdit *DescEdit;
};

} // namespace formation
