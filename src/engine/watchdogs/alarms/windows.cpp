/*
 * Builds the two alarm windows and keeps them in sight while they matter. The buttons run the
 * functions handed to the constructors, so the windows decide nothing about channels or alarms.
 * One undoes being minimised; the other ties its closing to an empty problem list, with the
 * enabled state of its Close button as the sole record of that.
 */
#include "engine/watchdogs/alarms/windows.h"

#include "widgets/fields/controls.h"

#include <QEvent>
#include <QPlainTextEdit>
#include <QScreen>

namespace engine::watchdogs {
namespace {

using namespace widgets;

QLabel *headline(const QString &name)
{
    QLabel *made = label(name);
    setEmphasis(*made, 24);
    setColors(*made, Qt::red);
    made->setAlignment(Qt::AlignCenter);
    made->setWordWrap(true);
    return made;
}

} // namespace

TDLockForm::TDLockForm(std::function<void()> acknowledge, std::function<void()> shutDown)
    : Dialog("DLockForm", "DLockForm"), m_alarm(headline("Label1")), m_countdown(headline("Label2"))
{
    makeAlarmWindow(*this);
    resize(screen()->availableSize() * 3 / 4); // GNOME keeps no maximised window on top
    QWidget *answers = row({stretch, button("OKBtn", "OK", std::move(acknowledge)),
                            button("ShutDownBtn", "Shut down", std::move(shutDown)), stretch});
    add(column({stretch, m_alarm, m_countdown, answers, stretch}));
}

void TDLockForm::showAlarm(const QString &text)
{
    m_alarm->setText(text.trimmed()); // the blanks were there to centre it
}

void TDLockForm::showCountdown(const QString &text)
{
    m_countdown->setText(text.trimmed());
}

// The next alarm only changes its text, and nobody would see that.
void TDLockForm::changeEvent(QEvent *event)
{
    Dialog::changeEvent(event);
    // Clears the minimised bit only, so a window that was maximised as well stays so.
    if (event->type() == QEvent::WindowStateChange && isMinimized())
        setWindowState(windowState() & ~Qt::WindowMinimized);
}

TDravmotForm::TDravmotForm(std::function<void()> mute)
    : Dialog("DravmotForm", "Alarms"), m_problems(new QPlainTextEdit)
{
    // Leaves a title bar without a close button. This call replaces all window flags, so behind
    // makeAlarmWindow it would undo any that were set there.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    makeAlarmWindow(*this);
    m_problems->setObjectName("ProblemMemo");
    m_problems->setReadOnly(true);
    add(group("Problem channels", m_problems));
    addButton("MuteBtn", "Mute", std::move(mute));
    m_close = addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole);
    // The window opens because of a trouble, so closing is barred until showProblems gets an empty
    // list.
    m_close->setEnabled(false);
}

void TDravmotForm::showProblems(const QStringList &lines)
{
    if (const QString text = lines.join(u'\n'); text != m_problems->toPlainText()) // or it would scroll back
        m_problems->setPlainText(text);
    m_close->setEnabled(lines.isEmpty());
}

void TDravmotForm::reject()
{
    // Escape ends up here as well as the button, and would otherwise close the window with
    // channels still listed.
    if (m_close->isEnabled())
        Dialog::reject();
}

} // namespace engine::watchdogs
