#pragma once

#include "widgets/fields/scanner.h"

#include <QObject>
#include <QTimer>

#include <functional>

namespace widgets {

// Finds scanned codes among the keys of a window. Enter ends a code, or a moment without a key.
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
        // What has been collected of the next code; empty once it is taken or given up.
        std::function<void(const QString &text)> collected = [](const QString &) {};
    };

    // `forgetMs`: how long an unfinished text waits for its next key.
    ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers);

    // For a window that may open while somebody scans: it takes no key before there is a first pause, or the
    // rest of a code would pass for a whole one.
    void awaitPause();

    // In all other windows too a scan presses no button and answers no question. `lost` gets what has been
    // lost there of a code, with each key.
    static void guardAllWindows(std::function<void(const QString &)> lost = [](const QString &) {});
    // The same in message boxes only, where Escape still counts, and as long as `owner` exists.
    static void guardMessageBoxes(QObject *owner, std::function<void(const QString &)> lost);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool take(const QKeyEvent &key);
    bool takeText(const QKeyEvent &key);
    void look();
    bool takeEnter();
    void clear();
    quint32 averageGap() const;
    void hand(const QString &code);

    const Handlers m_handlers;
    ScannerKeys m_keys;
    QTimer m_timer;
    quint32 m_lastCode = 0; // when it was taken
    quint32 m_lastLook = 0; // for a code without Enter
    bool m_awaitsPause = false;
    quint32 m_noisyUntil = 0; // the last key before that pause, or when one may have come unseen
};

} // namespace widgets
