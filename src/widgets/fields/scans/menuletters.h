#pragma once

#include <QElapsedTimer>
#include <QMenu>
#include <QPointer>
#include <QTimer>

#include <memory>
#include <optional>

class QKeyEvent;

namespace widgets {

// A letter alone chooses a command in an open menu, and so would the first of a scanned code. It waits a
// moment whether more follow as fast as no person types them.
class MenuLetters : public QObject
{
public:
    explicit MenuLetters(QObject *parent);

    // Whether the key is kept from the menu.
    bool take(QMenu &menu, const QKeyEvent &key);

private:
    void endWait();
    void carryOut();
    void passOn();

    QPointer<QMenu> m_menu;
    std::unique_ptr<QKeyEvent> m_held, m_next; // the letter, and the key behind it
    std::optional<QWidgetList> m_before;       // the windows that were open before the letter's command
    std::optional<quint32> m_lastText;         // by the window system's clock
    QTimer m_wait;
    QElapsedTimer m_sinceLetter;
};

} // namespace widgets
