#include "widgets/windows/windowslot.h"

#include "widgets/program.h"

namespace widgets {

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
