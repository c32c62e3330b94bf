/*
 * A combo box that picks an entry by the letters typed and speaks up when none fits. Letters
 * gather in m_letters, and search() moves the selection with them, or back to where it stood
 * before. After a miss the list filters the events of the whole application, so that Enter, a
 * shortcut, a button or a loss of focus can bring up a message first. forget() ends that state and
 * takes the filter away.
 */
#include "widgets/fields/choicelist.h"

#include "platform/messages.h"
#include "platform/oneof.h"
#include "widgets/fields/commands.h"
#include "widgets/input/quickkeys.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>

namespace widgets {
namespace {

bool isLeft(Qt::FocusReason reason)
{
    // These three take the focus for a while, without the user being done with the list.
    return !platform::isOneOf(reason, Qt::PopupFocusReason, Qt::MenuBarFocusReason,
                              Qt::ActiveWindowFocusReason);
}

} // namespace

ChoiceList::ChoiceList(const QString &name, LetterSearch::Place place) : m_letters(place)
{
    setObjectName(name);
}

void ChoiceList::showPopup()
{
    // Has to come before forget(), which clears both the flag and the letters.
    const int marked = m_wasOpen ? m_letters.rowFrom(currentIndex(), entries()) : -1;
    forget();
    if (std::exchange(m_searchedView, view()) != view())
        searchByTyping(*view(), m_letters);
    QComboBox::showPopup();
    if (currentIndex() < 0) // the view would take its first entry for Enter without marking it
        view()->selectionModel()->clearCurrentIndex();
    if (marked >= 0)
        view()->setCurrentIndex(model()->index(marked, modelColumn(), rootModelIndex()));
}

void ChoiceList::keyPressEvent(QKeyEvent *event)
{
    if (isEditable())
        return QComboBox::keyPressEvent(event);
    if (m_wasOpen && isEnter(*event))
        return showPopup();
    const int before = currentIndex();
    // Something else has moved the selection since the last search, so the old letters no longer
    // belong to it.
    if (before != m_typed)
        forget();
    if (m_isOpenedByKeys) {
        const bool isText = !event->text().isEmpty() && event->text().front().isPrint();
        // From Key_Home to Key_PageDown Qt numbers Home, End, the arrows and the page keys. Here
        // such a key just opens the list and doesn't move the selection.
        if (isText || (event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown))
            return showPopup();
    } else if (m_letters.add(*event, entries())) {
        event->accept();
        // A single letter begins a search, unless Backspace left it: going from "ab" to "a" must
        // keep the entry noted before "a" was typed.
        return search(event->key() != Qt::Key_Backspace && m_letters.text().size() == 1);
    }
    if (isEnter(*event)) // presses the window's default button, where some desktops would open the list
        return event->ignore();
    QComboBox::keyPressEvent(event);
    if (currentIndex() != before)
        forget();
}

void ChoiceList::search(bool beginsAnew)
{
    const int before = currentIndex();
    m_wasOpen = false;
    if (beginsAnew)
        m_kept = before;
    const int found = m_letters.rowFrom(before, entries());
    m_isMissed = !m_letters.fits();
    if (m_isMissed)
        qApp->installEventFilter(this);
    else
        qApp->removeEventFilter(this);
    // From entry 2, a letter that leads to 5 selects 5; if the next letter fits nothing, the
    // selection returns to 2. It also does so when Backspace has removed the last letter.
    const int chosen = m_isMissed || m_letters.text().isEmpty() ? m_kept : found;
    m_typed = chosen;
    if (chosen == before || chosen >= count())
        return;
    setCurrentIndex(chosen);
    // setCurrentIndex() doesn't emit activated(), which QComboBox keeps for a choice by the user.
    Q_EMIT activated(chosen);
    Q_EMIT textActivated(currentText());
}

QStringList ChoiceList::entries() const
{
    QStringList texts;
    for (int index = 0; index < count(); ++index) {
        const bool isOffered = model()->index(index, modelColumn()).flags().testFlag(Qt::ItemIsEnabled);
        // A disabled entry leaves an empty text, so that positions here stay equal to the list's
        // indexes.
        texts << (isOffered ? itemText(index) : QString());
    }
    return texts;
}

void ChoiceList::forget()
{
    m_letters.clear();
    m_isMissed = m_isClickedAway = m_wasOpen = false;
    qApp->removeEventFilter(this);
}

void ChoiceList::tell()
{
    // Read before forget() clears the letters. That in turn precedes the message, so the filter is
    // gone when the message takes the focus.
    const QString typed = m_isQuoted ? QString("\"%1\"").arg(m_letters.text()) : "such entry";
    forget();
    const QString kept =
        currentText().isEmpty() ? "Nothing is chosen." : QString("It stays at \"%1\".").arg(currentText());
    platform::notify({.text = QString("The list has no %1. %2").arg(typed, kept),
                      .severity = platform::Severity::Warning});
}

// The editor of a cell is shown anew for each.
void ChoiceList::showEvent(QShowEvent *event)
{
    forget();
    QComboBox::showEvent(event);
}

void ChoiceList::focusInEvent(QFocusEvent *event)
{
    // Letters typed in the open list can outlive its closing: Enter then opens it again at the row
    // they lead to.
    m_wasOpen = event->reason() == Qt::PopupFocusReason && !QGuiApplication::focusWindow()
                && !m_letters.text().isEmpty();
    if (m_wasOpen)
        m_typed = m_kept = currentIndex();
    else if (!m_isMissed)
        m_letters.clear();
    QComboBox::focusInEvent(event);
}

bool ChoiceList::eventFilter(QObject *receiver, QEvent *event)
{
    switch (event->type()) {
    case QEvent::FocusOut:
        if (receiver == this)
            leave(static_cast<QFocusEvent *>(event)->reason());
        return false;
    case QEvent::Hide: // as the editor of a cell does, also without the focus
        if (receiver == this && !window()->isHidden())
            leave(Qt::OtherFocusReason);
        return false;
    case QEvent::KeyPress:
        // Escape drops the miss and, as m_isMissed is then false, still goes on to the list.
        if (receiver == this && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            forget();
        return receiver == this && m_isMissed && isEnter(*static_cast<QKeyEvent *>(event)) && refuse(this);
    case QEvent::Close:
        if (receiver == window())
            forget();
        return false;
    case QEvent::Shortcut:
        return !qobject_cast<QMenuBar *>(receiver) // a menu may hold what stops something
               && window()->isActiveWindow() && refuse(receiver);
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        return takePress(receiver, *static_cast<QMouseEvent *>(event));
    default:
        return false;
    }
}

void ChoiceList::leave(Qt::FocusReason reason)
{
    m_isClickedAway |= reason == Qt::MouseFocusReason; // what is pressed decides: see takePress()
    if (!m_isClickedAway && isLeft(reason))
        refuse(this);
}

bool ChoiceList::takePress(QObject *receiver, const QMouseEvent &press)
{
    auto *pressed = qobject_cast<QWidget *>(receiver);
    if (!pressed || pressed == this || pressed->window() != window() || press.button() != Qt::LeftButton)
        return false;
    // A button counts even when the click didn't move the focus, as some buttons take none.
    const bool leaves = m_isClickedAway || qobject_cast<QAbstractButton *>(pressed);
    if (!leaves || !refuse(pressed))
        return false;
    if (isVisible()) // the editor of a cell has closed
        setFocus();
    return true;
}

// Whether the command has to wait until it is given again. A scanned code wasn't meant for this list.
bool ChoiceList::refuse(const QObject *command)
{
    // Either branch ends the miss through forget(), so the same command passes the next time.
    const bool waits = !(m_mayBeScanned && m_letters.isScanned()) && !actsAnyway(command);
    if (waits)
        tell();
    else
        forget();
    return waits;
}

} // namespace widgets
