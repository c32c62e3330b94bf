#include "widgets/windows/windowslot.h"

#include "widgets/program.h"

#include <QApplication>
#include <QDialog>
#include <QMainWindow>
#include <QScreen>
#include <QWindow>

namespace widgets {
namespace {

// Qt centres every dialog, so that the one opened last would hide the others.
void moveOffOthers(QWidget &window)
{
    const int step = window.fontMetrics().height() * 2;
    const auto isTaken = [&](const QRect &place) {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget *other) {
            return other != &window && other->isVisible() && qobject_cast<const QDialog *>(other)
                   && (other->geometry().center() - place.center()).manhattanLength() < step;
        });
    };
    const QRect desktop = window.screen()->availableGeometry();
    QRect place = window.geometry();
    while (isTaken(place) && desktop.contains(place.translated(step, step)))
        place.translate(step, step);
    if (place != window.geometry())
        window.move(window.pos() + place.topLeft() - window.geometry().topLeft());
}

// A click beside the window would hide it behind a maximised main window, and a modal one that is minimised
// by itself would lock that unseen. One that comes up by itself may go there, since the operator works on.
// Those on top stay in front anyway.
void keepAboveMainWindow(QWidget &window)
{
    const auto windows = QApplication::topLevelWidgets();
    const auto main = std::ranges::find_if(windows, [](const QWidget *each) {
        return qobject_cast<const QMainWindow *>(each) && each->isVisible();
    });
    if (main == windows.end() || window.parent() || window.testAttribute(Qt::WA_ShowWithoutActivating)
        || window.windowFlags().testFlag(Qt::WindowStaysOnTopHint))
        return;
    window.winId(); // makes its handle
    window.windowHandle()->setTransientParent((*main)->windowHandle());
}

} // namespace

WindowSlot::~WindowSlot()
{
    delete m_window;
}

void WindowSlot::open(const std::function<QWidget *()> &make, Qt::WindowModality modality)
{
    if (!hasDisplay())
        return;
    if (!isVisible()) {
        close();
        m_window = make();
        m_window->setAttribute(Qt::WA_DeleteOnClose);
        m_window->setAttribute(Qt::WA_QuitOnClose, false);
        m_window->setWindowModality(modality);
        keepAboveMainWindow(*m_window);
        m_window->show();
        if (m_window)
            moveOffOthers(*m_window);
    }
    if (m_window) { // it may have closed itself when it was shown
        m_window->raise();
        if (!m_window->testAttribute(Qt::WA_ShowWithoutActivating))
            m_window->activateWindow();
    }
}

// The window may be in the middle of one of its handlers, so it is deleted later.
void WindowSlot::close()
{
    if (!m_window)
        return;
    m_window->hide();
    m_window->deleteLater();
}

} // namespace widgets
