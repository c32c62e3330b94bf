#pragma once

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
    void carryOut();
    void passOn(const QKeyEvent &key);

    QPointer<QMenu> m_menu;
    std::unique_ptr<QKeyEvent> m_held;
    std::optional<quint32> m_lastText; // by the window system's clock
    QTimer m_wait;
};

} // namespace widgets
