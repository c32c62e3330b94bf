/*
 * Shows the event log in a read-only window and can delete the log file. The text is read anew at
 * each opening, not followed while the window is up. Deleting closes the window, so the next
 * opening starts from the file as it is then.
 */
#include "formation/windows/main/dialogs/eventviewform.h"

#include "platform/files/files.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QMenuBar>
#include <QPlainTextEdit>
#include <QScrollBar>

namespace formation {

TEventViewForm::TEventViewForm(Shell &shell, QWidget *parent)
    : QMainWindow(parent, Qt::Window | Qt::WindowStaysOnTopHint),
      m_shell(shell),
      EventsMemo(new QPlainTextEdit)
{
    setObjectName("EventViewForm");
    setWindowTitle("Events");
    EventsMemo->setObjectName("EventsMemo");
    EventsMemo->setReadOnly(true);
    EventsMemo->setLineWrapMode(QPlainTextEdit::NoWrap);
    setCentralWidget(EventsMemo);
    QMenu *file = menuBar()->addMenu("&File");
    file->addAction(widgets::action(this, {.name = "Close", .caption = "&Close"}, [this] { close(); }));
    file->addAction(widgets::action(this, {.name = "DeleteLog", .caption = "&Delete Events.log"},
                                    [this] { deleteLog(); }));
    resize(600, 400);
}

void TEventViewForm::showEvent(QShowEvent *event)
{
    QMainWindow::showEvent(event);
    // Spontaneous show events come from the window system, for instance on restoring a minimized
    // window. They keep the text and the scroll position.
    if (!event->spontaneous())
        load();
}

void TEventViewForm::load()
{
    // Cleared before reading, so that a missing or empty file doesn't leave the text of the last
    // opening on view.
    EventsMemo->clear();
    const QString path = eventLogPath(m_shell.settings());
    const auto lines = platform::readLines(path);
    if (!lines || lines->isEmpty()) {
        platform::notify({.text = path + " does not exist or is empty"});
        return;
    }
    EventsMemo->setPlainText(lines->join(u'\n'));
    // Scrolls to the end of the log.
    EventsMemo->verticalScrollBar()->setValue(EventsMemo->verticalScrollBar()->maximum());
}

void TEventViewForm::deleteLog()
{
    if (!m_shell.askPassword())
        return;
    // If the file can't be removed, the window stays open with its text after the error.
    if (const auto removed = platform::removeFile(eventLogPath(m_shell.settings())); !removed)
        platform::ask({.text = removed.error(), .severity = platform::Severity::Error});
    else
        close();
}

} // namespace formation
