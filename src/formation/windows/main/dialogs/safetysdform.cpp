/*
 * Runs the countdown before a safety shutdown. StartSD opens the window and starts a timer that
 * ticks each second; at zero all channels are suspended, unless StopSD came first. Whether the
 * timer is active is the one sign that a countdown runs.
 */
#include "formation/windows/main/dialogs/safetysdform.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QPlainTextEdit>

namespace formation {

using namespace std::chrono_literals;

TSafetySDForm::TSafetySDForm(Shell &shell, QWidget *parent)
    : Dialog("SafetySDForm", "Safety Shut Down", parent),
      m_shell(shell),
      DescMemo(new QPlainTextEdit),
      DescEdit(widgets::readOnlyField("DescEdit"))
{
    // The listed hints leave out the close button.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint);
    widgets::makeAlarmWindow(*this);
    DescMemo->setObjectName("DescMemo");
    DescMemo->setReadOnly(true);
    DescEdit->setAlignment(Qt::AlignCenter);
    add(DescMemo, 1);
    add(DescEdit);
    SDTimer.callOnTimeout(this, [this] { countDown(); });
}

void TSafetySDForm::StartSD(const QString &reason)
{
    if (SDTimer.isActive())
        return;
    m_shell.system().FlushToFile();
    m_shell.AddToLog("Safety shutdown initiated");
    // One more than the delay, because countDown() subtracts before it shows: a delay of 30 shows
    // 30 at once and reaches 0 after 30 ticks.
    SDTimeRemaining = m_shell.settings().SafetySettings.UPSDelay + 1;
    DescMemo->setPlainText(reason);
    SDTimer.start(1s);
    show();
    // Must come last: with a delay of 0 it shuts down right here, and has to find the timer
    // running and the window shown to end both.
    countDown();
}

void TSafetySDForm::countDown()
{
    DescEdit->setText(QString("%1 seconds before shut down").arg(--SDTimeRemaining));
    if (SDTimeRemaining == 0)
        shutDown();
}

void TSafetySDForm::shutDown()
{
    // Once stopped, a later StopSD() logs no cancellation.
    SDTimer.stop();
    m_shell.suspend(Target::system());
    hide();
    m_shell.AddToLog("System safety shutdown");
    platform::notify({.text = "System shut down", .severity = platform::Severity::Warning});
}

void TSafetySDForm::StopSD()
{
    hide();
    if (!SDTimer.isActive())
        return;
    SDTimer.stop();
    m_shell.AddToLog("Safety shutdown cancelled");
}

} // namespace formation
