/*
 * Two windows for alarms that are fed from outside: their owner passes in what the buttons do and
 * then pushes new text into them for as long as they are open. Neither asks for the state of a
 * channel itself.
 */
#pragma once

#include "widgets/windows/dialog.h"

class QLabel;
class QPlainTextEdit;

namespace engine::watchdogs {

class TDLockForm : public widgets::Dialog
{
public:
    TDLockForm(std::function<void()> acknowledge, std::function<void()> shutDown);

    void showAlarm(const QString &text);
    void showCountdown(const QString &text);

protected:
    void changeEvent(QEvent *event) override;

private:
    QLabel *m_alarm;
    QLabel *m_countdown;
};

// Stays until no channel is in trouble.
class TDravmotForm : public widgets::Dialog
{
public:
    explicit TDravmotForm(std::function<void()> mute);

    void showProblems(const QStringList &lines);
    void reject() override;

private:
    QPlainTextEdit *m_problems;
    QPushButton *m_close;
};

} // namespace engine::watchdogs
