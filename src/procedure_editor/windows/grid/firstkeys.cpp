#include "procedure_editor/windows/grid/firstkeys.h"

#include "procedure_editor/dialogs/refuse.h"

#include <QApplication>
#include <QComboBox>
#include <QTimer>
#include <QWindow>

namespace editor {
namespace {

using namespace std::chrono_literals;

// A dialog that names none begins in its first.
QWidget *firstField(QWidget &dialog)
{
    const auto takesKeys = [](const QWidget &field) {
        return (field.focusPolicy() & Qt::TabFocus) && field.isEnabled() && field.isVisible();
    };
    if (dialog.focusWidget())
        return dialog.focusWidget();
    QWidget *field = dialog.nextInFocusChain();
    while (field != &dialog && !takesKeys(*field))
        field = field->nextInFocusChain();
    return field;
}

} // namespace

FirstKeys::FirstKeys(const QKeyEvent &first, const QWidget &typedIn)
    : m_first(first.clone()), m_below(typedIn.window()->windowHandle())
{
    QMetaObject::invokeMethod(
        this, [this] { begin(); }, Qt::QueuedConnection);
}

// The window system still sends the keys to the window below. Qt drops them there, unless that window counts
// as a child of the dialog that blocks it.
void FirstKeys::begin()
{
    QWidget *dialog = QApplication::activeModalWidget();
    if (!dialog) // that for files asks first which drives answer
        return QTimer::singleShot(1ms, this, &FirstKeys::begin);
    QWidget *field = firstField(*dialog);
    if (qobject_cast<QComboBox *>(field)) // which would choose something else
        return;
    beginIn(field);
    QCoreApplication::sendEvent(field, m_first.get());
    m_dialog = dialog;
    dialog->windowHandle()->setTransientParent(nullptr);
    m_below->setTransientParent(dialog->windowHandle());
    m_below->installEventFilter(this);
    dialog->installEventFilter(this);
}

void FirstKeys::end()
{
    if (!m_dialog)
        return;
    m_below->removeEventFilter(this);
    m_below->setTransientParent(nullptr);
    m_dialog->windowHandle()->setTransientParent(m_below);
    m_dialog.clear();
}

bool FirstKeys::eventFilter(QObject *receiver, QEvent *event)
{
    if (receiver != m_below) {
        // The program ends when a window closes and all that are left are children of others.
        if (event->type() == QEvent::WindowActivate || event->type() == QEvent::Hide)
            end();
        return false;
    }
    QWidget *field = m_dialog ? m_dialog->focusWidget() : nullptr;
    if (field && event->type() == QEvent::KeyPress)
        QCoreApplication::sendEvent(field, event);
    return event->isInputEvent() || event->type() == QEvent::Close;
}

} // namespace editor
