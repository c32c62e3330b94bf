#pragma once

#include "widgets/fields/scans/keyedtext.h"

#include <QTimer>

namespace widgets {

// For where a scanner is the only expected keyboard: any two or more keys that follow each other within the
// quiet time are one scan, which is handed over when that time has passed. See also ScannerKeys.
class KeyBurst
{
public:
    // `written`: what a field has got from the same keys.
    using Scanned = std::function<void(const QString &text, const QString &written)>;
    KeyBurst(int quietMs, Scanned scanned, KeyedText::Reading reading = {});

    void setQuietTime(int milliseconds) { m_quietMs = milliseconds; }
    // Backspace takes the last key back. False for other keys without a printable character, which are
    // ignored.
    bool add(const QKeyEvent &key);
    void clear();
    void finish(); // without waiting for the quiet time

private:
    int m_quietMs;
    Scanned m_scanned;
    KeyedText::Reading m_reading;
    KeyedText m_keys;
    quint32 m_lastStamp = 0; // by the window system's clock
    QTimer m_quiet;
    QTimer m_lastCall;
};

} // namespace widgets
