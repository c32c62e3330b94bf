#pragma once

#include "widgets/fields/scans/keyedtext.h"

#include <optional>

class QKeyEvent;
class QWidget;

// A hand-held barcode scanner is a keyboard that types faster than people do.
namespace widgets {

struct ScannerTimes {
    quint32 slowKeyMs = 100;    // from key to key, a person
    quint32 quietMs = 500;      // behind a code
    quint32 forgetMs = 500;     // behind what is no code
    quint32 pauseMs = forgetMs; // before a burst that is a code of its own
};

// Tells a scanner's burst from typing: at least five keys in a row less than 100 ms apart, then half a second
// of quiet. Times are milliseconds of platform::tick32().
class ScannerKeys
{
public:
    static constexpr quint32 slowKeyMs = ScannerTimes().slowKeyMs, quietMs = ScannerTimes().quietMs;
    static constexpr int leastFastKeys = 4;
    // People type almost as fast into a field for text: there a code's gaps must be this short on average.
    static constexpr quint32 textFieldMs = 50;
    // Some come close to that in a short word.
    static constexpr quint32 shortCodeMs = 35;

    explicit ScannerKeys(const ScannerTimes &times = {}, KeyedText::Reading reading = {})
        : m_times(times), m_reading(std::move(reading))
    {}

    // Ignores keys that are held down or write nothing. True for the first key of what may
    // become a code: of a text, or behind a pause in it.
    bool add(const QKeyEvent &key);
    void add(QChar character, quint32 now);
    // Backspace, which no scanner sends, takes the last character back, but not from a code that has ended.
    void takeBack(const QKeyEvent &backspace);
    bool hasEnded(quint32 now) const; // no key may follow that belongs to the same code
    // The characters of a burst that has ended, once; to be asked every 100 ms. A slower burst is dropped.
    std::optional<QString> takeCode(quint32 averageGap = quietMs);
    std::optional<QString> takeCode(quint32 averageGap, quint32 now);
    // Those of a burst behind which there was such a pause before this key, which belongs to the next one.
    std::optional<QString> takeCodeBefore(const QKeyEvent &key, quint32 pauseMs);
    // Three or four characters, where this Enter has come as fast as they did.
    std::optional<QString> takeShortCode(const QKeyEvent &enter);
    // For a key that ends a text at once: what has been typed by a scanner or by hand.
    QString takeText();
    bool isBurst(quint32 averageGap = quietMs) const; // so far
    // Behind the second letter. People are fast with some pairs of letters, and a scanner with all.
    quint32 longestGap() const { return m_longestGap; }
    void clear();
    QString text() const { return m_buffer.text(m_reading); } // so far
    QString textOfLast(qsizetype keys) const { return m_buffer.last(keys).text(m_reading); }
    const KeyedText &keys() const { return m_buffer; }
    // Whether the key just added is the first of a text.
    bool isAtFirstKey() const { return m_buffer.size() == 1; }

private:
    quint32 gapBefore(const QKeyEvent &key, quint32 now) const;
    bool append(KeyedText::Key key, quint32 now);
    quint32 longestPause() const;

    ScannerTimes m_times;
    KeyedText::Reading m_reading;
    KeyedText m_buffer;
    quint32 m_lastKeyTick = 0;
    quint32 m_lastKeyStamp = 0; // by the window system's clock
    int m_fastKeyCount = 0;
    qsizetype m_begin = 0;  // of what follows the last pause
    quint32 m_duration = 0; // from there to the last key, but for a first letter's wait
    quint32 m_age = 0;      // with it
    quint32 m_longestGap = 0;
};

// Tells a blank or an Enter within a code from one by hand, where it would press a button.
class ScannedKeys
{
public:
    // Whether the key follows a character within `quietMs`, or is held down and repeats itself.
    bool take(const QKeyEvent &key, quint32 quietMs);

private:
    std::optional<quint32> m_lastCharacter; // by the window system's clock
};

// Some scanners send a line feed in its place, or behind it.
bool isEnterKey(const QKeyEvent &key);

// Codes that reach the window while one of its buttons has the focus press none.
void keepScansOffButtons(QWidget &window);

// For scanners that send every character twice: "SSTTOOPP" gives "STOP", any other text stays.
QString FixDoubleKeystrokes(const QString &text);

// `pressed` sees each key of the window once, before the control that has the focus; true takes it away.
void previewKeys(QWidget &window, std::function<bool(const QKeyEvent &)> pressed);
bool previewsKeys(const QWidget &window);
// One event filter of the program sees them before all windows do, also before those that are yet to come.
void previewKeysFirst(QObject *filter);

} // namespace widgets
