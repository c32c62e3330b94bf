#pragma once

#include <QTimer>

#include <functional>

class QKeyEvent;

namespace widgets {

// For where a scanner is the only expected keyboard: any two or more keys that follow each other within the
// quiet time are one scan, which is handed over when that time has passed. See also ScannerKeys.
class KeyBurst
{
public:
    KeyBurst(int quietMs, std::function<void(const QString &)> scanned);

    void setQuietTime(int milliseconds) { m_quietMs = milliseconds; }
    // Backspace takes the last key back. False for other keys without a printable character, which are
    // ignored.
    bool add(const QKeyEvent &key);
    void clear();
    void finish(); // without waiting for the quiet time

private:
    int m_quietMs;
    std::function<void(const QString &)> m_scanned;
    QString m_keys;
    quint32 m_lastStamp = 0; // by the window system's clock
    QTimer m_quiet;
    QTimer m_lastCall;
};

} // namespace widgets
