#pragma once

#include "widgets/fields/scans/scanner.h"

#include <QObject>
#include <QRegularExpression>
#include <QTimer>

#include <functional>
#include <limits>

namespace widgets {

// Finds scanned codes among the keys of a window. Enter ends a code, or a moment without a key.
class ScanInput : public QObject
{
    Q_OBJECT

public:
    struct Handlers {
        std::function<void(const QString &code)> scanned;
        // Before the first key of a text reaches its control, or the first one behind a pause. Returns what
        // puts the controls back. Without it no key reaches one.
        std::function<std::function<void()>()> textBegins;
        // Whether a text that was typed by hand and ended with Enter is one too.
        std::function<bool(const QString &text)> isCode;
        // The same of a text that was typed in other than Latin letters, as its keys read in the United
        // States. Without it `isCode` tells.
        std::function<bool(const QString &text)> isLabel = {};
        // What has been collected of the next code; empty once it is taken or given up.
        std::function<void(const QString &text)> collected = [](const QString &) {};
    };

    static constexpr quint32 never = std::numeric_limits<quint32>::max();
    // `forgetMs`: how long an unfinished text waits for its next key.
    ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers);

    // For a window that may open while somebody scans: it takes no key before there is a first pause, or the
    // rest of a code would pass for a whole one.
    void awaitPause();

    // For a window of text fields where some codes are no longer than a short word.
    void takeShortCodes() { m_takesShortCodes = true; }
    // What the keys of the code that is being handled did to the controls; not what was typed before it.
    void takeOut() const { m_takeOut(); }

    using Lost = std::function<void(const QString &code)>;
    // In a message box only Enter, Escape, a blank before any text and letters with Alt count: whoever types
    // or scans on answers nothing. installMessageBoxes does this for each program, which may tell who gets
    // what has been lost there of a code, with each key, as long as `hearer` exists.
    static void guardMessageBoxes(QObject *hearer = nullptr, Lost lost = {});
    // For a program whose windows take scans: in all others a scan presses no button either and chooses
    // nothing in a menu, and Escape answers no question that has only Yes and No.
    static void guardAllWindows();

    // Codes that belong to the program wherever they are scanned.
    struct Codes {
        QRegularExpression ending; // finds one at the end of a text
        // Of no fixed length: only what was scanned at once belongs to it, and all of that.
        bool isWhole = false;
        std::function<void(const QString &code, const QWidget *window)> scanned;
        // Finds one that counts when it is typed by hand too, whatever was typed before. Else there is none.
        QRegularExpression typed{"(?!)"};
        // Nobody knows whether it is one: typed by hand, or scanned and something else.
        std::function<void(const QString &text)> unread = [](const QString &) {};
    };
    // The field that such a code is scanned into gets its text back, and the Enter behind it does nothing.
    // Nor does a scan press a button, in windows that don't look at their keys themselves.
    static void takeEverywhere(QObject *hearer, Codes codes);
    // All but in this window, which takes its codes itself.
    static void leaveCodesTo(QWidget &window);
    // They are taken from this window too, but it is told of the Enter behind them: some of them answer it.
    static void leaveEnterTo(QWidget &window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool take(const QKeyEvent &key);
    bool takeText(const QKeyEvent &key);
    void handCodeBefore(const QKeyEvent &key);
    void look();
    bool takeEnter(const QKeyEvent &enter);
    void correctField(const QString &written, const QString &scanned) const;
    void clear();
    quint32 averageGap() const;
    void hand(const QString &code, const std::function<void()> &takeOut = {});

    const Handlers m_handlers;
    ScannerKeys m_keys;
    QTimer m_timer;
    quint32 m_lastCode = 0; // when it was taken
    quint32 m_lastLook = 0; // for a code without Enter
    std::function<void()> m_beforeText, m_beforeCode, m_takeOut;
    bool m_takesShortCodes = false;
    bool m_awaitsPause = false;
    quint32 m_noisyUntil = 0; // the last key before that pause, or when one may have come unseen
};

} // namespace widgets
