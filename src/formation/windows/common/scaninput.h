#pragma once

#include "widgets/fields/scanner.h"

#include <QObject>
#include <QTimer>

#include <functional>

namespace formation {

// Finds scanned codes among the keys of a window. Enter ends a code, or a tenth of a second without a key.
class ScanInput : public QObject
{
    Q_OBJECT

public:
    struct Handlers {
        std::function<void(const QString &code)> scanned;
        // Before the first key of a text reaches its control. Without it no key reaches one.
        std::function<void()> textBegins;
        // Whether a text that was typed by hand and ended with Enter is one too.
        std::function<bool(const QString &text)> isCode;
    };

    // `forgetMs`: how long an unfinished text waits for its next key.
    ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers);

    // In all other windows too the Enter of a scan presses no button.
    static void guardAllWindows();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool take(const QKeyEvent &key);
    bool takeEnter();
    quint32 averageGap() const;
    void hand(const QString &code);

    const Handlers m_handlers;
    widgets::ScannerKeys m_keys;
    QTimer m_timer;
    quint32 m_lastCode = 0; // when it was taken
};

} // namespace formation
