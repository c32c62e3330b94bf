#include "widgets/windows/windowslot.h"

#include "widgets/program.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>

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
        m_window->show();
        if (m_window)
            moveOffOthers(*m_window);
    }
    if (m_window) { // it may have closed itself when it was shown
        m_window->raise();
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
