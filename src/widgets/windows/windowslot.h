#pragma once

#include <QPointer>
#include <QWidget>

#include <functional>

namespace widgets {

// A window of the engine, behind its pair of exports:
//     extern "C" void ShowAudit() { state->window.open([] { return new AuditWindow; }); }
//     extern "C" qint16 ShowAuditVisible() { return records::wordBool(state->window.isVisible()); }
// Opening returns at once, so that no tick waits for the operator. Without a display nothing opens.
class WindowSlot
{
public:
    WindowSlot() = default;
    ~WindowSlot();
    Q_DISABLE_COPY_MOVE(WindowSlot)

    // Makes and shows the window, or raises the one that is open. A closed window is deleted.
    void open(const std::function<QWidget *()> &make, Qt::WindowModality modality = Qt::ApplicationModal);
    // Whatever the window would say to that.
    void close();
    bool isVisible() const { return m_window && m_window->isVisible(); }

    // Null while it is closed.
    template<typename Window = QWidget>
    Window *window() const
    {
        return isVisible() ? static_cast<Window *>(m_window.data()) : nullptr;
    }

private:
    QPointer<QWidget> m_window;
};

} // namespace widgets
