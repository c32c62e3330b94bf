#include "widgets/fields/scans/scanner.h"

#include "platform/time/clock.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QPushButton>
#include <QWidget>

namespace widgets {
namespace {

constexpr QLatin1StringView previewName("KeyPreview");

std::pair<int, quint64> stampOf(const QKeyEvent &key)
{
    return {key.key(), key.timestamp()};
}

constinit std::pair<int, quint64> lastRelease{};

// Under X11 it may only be known by this: it is released and pressed at once.
bool isHeld(const QKeyEvent &key)
{
    return key.isAutoRepeat() || (key.timestamp() && stampOf(key) == lastRelease);
}

class KeyPreview final : public QObject
{
public:
    KeyPreview(QWidget &window, std::function<bool(const QKeyEvent &)> pressed)
        : QObject(&window), m_pressed(std::move(pressed))
    {
        setObjectName(previewName);
    }

    // A key that is passed on to a parent is no longer spontaneous.
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::KeyRelease)
            lastRelease = stampOf(*static_cast<QKeyEvent *>(event));
        return event->type() == QEvent::KeyPress && event->spontaneous() && receiver->isWidgetType()
               && static_cast<QWidget *>(receiver)->window() == parent()
               && m_pressed(*static_cast<QKeyEvent *>(event));
    }

private:
    std::function<bool(const QKeyEvent &)> m_pressed;
};

QPointer<QObject> &firstFilter()
{
    static QPointer<QObject> filter;
    return filter;
}

} // namespace

bool ScannerKeys::add(const QKeyEvent &key)
{
    const quint32 now = platform::tick32();
    // The second of two equal letters that arrive at once looks like that, too.
    if (isHeld(key) && gapBefore(key, now) >= m_times.slowKeyMs)
        return false;
    if (!writes(key))
        return false;
    const bool begins = append(KeyedText::Key(key, gapBefore(key, now)), now);
    m_lastKeyStamp = quint32(key.timestamp());
    return begins;
}

// Keys wait while the boards are polled; their stamps tell when they were really pressed.
quint32 ScannerKeys::gapBefore(const QKeyEvent &key, quint32 now) const
{
    const auto stamp = quint32(key.timestamp());
    return stamp && m_lastKeyStamp ? stamp - m_lastKeyStamp : now - m_lastKeyTick;
}

void ScannerKeys::add(QChar character, quint32 now)
{
    if (character.isPrint())
        append({character, now - m_lastKeyTick}, now);
}

void ScannerKeys::takeBack(const QKeyEvent &backspace)
{
    const quint32 now = platform::tick32();
    const quint32 gap = gapBefore(backspace, now);
    if (isBurst() && gap > m_times.quietMs) // somebody is about to take that code
        return;
    if (gap > m_times.forgetMs)
        clear();
    m_buffer.takeBack();
    m_begin = std::min(m_begin, m_buffer.size());
    m_fastKeyCount = gap < m_times.slowKeyMs ? std::max(m_fastKeyCount - 1, 0) : 0;
    m_lastKeyTick = now;
    m_lastKeyStamp = quint32(backspace.timestamp());
}

bool ScannerKeys::append(KeyedText::Key key, quint32 now)
{
    const quint32 gap = key.gap;
    if (gap > m_times.forgetMs)
        clear();
    const bool begins = m_buffer.size() == 0 || gap > m_times.pauseMs;
    if (begins)
        m_begin = m_buffer.size();
    // Behind the first letter a wireless scanner may hesitate, as it wakes up.
    const bool isSecond = m_buffer.size() == m_begin + 1;
    m_duration = begins ? 0 : m_duration + (isSecond ? std::min(gap, m_times.slowKeyMs) : gap);
    m_longestGap = begins || isSecond ? 0 : std::max(m_longestGap, gap);
    const bool follows = !begins && (gap < m_times.slowKeyMs || gap <= longestPause());
    m_fastKeyCount = follows ? m_fastKeyCount + 1 : 0;
    m_age = begins ? 0 : m_age + gap;
    m_buffer.add(std::move(key));
    m_lastKeyTick = now;
    if (m_fastKeyCount == leastFastKeys) // a key that was touched before the scan is no part of it
        m_buffer.removeFirst(std::exchange(m_begin, 0));
    return begins;
}

// A wireless scanner may pause anywhere in a code. One that is long on its way ends by a shorter pause, or
// those of a code each second would become one.
quint32 ScannerKeys::longestPause() const
{
    constexpr quint32 radioMs = 300, usualCodeMs = 600;
    return isBurst() && m_age < usualCodeMs ? std::min(radioMs, usualCodeMs - m_age) : 0;
}

bool ScannerKeys::hasEnded(quint32 now) const
{
    return now - m_lastKeyTick > std::max(m_times.quietMs, longestPause());
}

std::optional<QString> ScannerKeys::takeCode(quint32 averageGap)
{
    return takeCode(averageGap, platform::tick32());
}

std::optional<QString> ScannerKeys::takeCode(quint32 averageGap, quint32 now)
{
    if (m_fastKeyCount < leastFastKeys || !hasEnded(now))
        return std::nullopt;
    const bool isCode = isBurst(averageGap);
    const QString code = takeText();
    return isCode ? std::optional(code) : std::nullopt;
}

std::optional<QString> ScannerKeys::takeCodeBefore(const QKeyEvent &key, quint32 pauseMs)
{
    if (!isBurst() || gapBefore(key, platform::tick32()) <= std::max(pauseMs, longestPause()))
        return std::nullopt;
    return takeText();
}

std::optional<QString> ScannerKeys::takeShortCode(const QKeyEvent &enter)
{
    constexpr qsizetype fewest = 3;
    const qsizetype count = m_buffer.size() - m_begin;
    const quint32 gap = gapBefore(enter, platform::tick32());
    if (count < fewest || count > leastFastKeys || gap > shortCodeMs
        || m_duration + gap > shortCodeMs * quint32(count))
        return std::nullopt;
    m_buffer.removeFirst(std::exchange(m_begin, 0));
    return takeText();
}

bool ScannerKeys::isBurst(quint32 averageGap) const
{
    return m_fastKeyCount >= leastFastKeys && m_duration <= averageGap * quint32(m_buffer.size() - 1);
}

QString ScannerKeys::takeText()
{
    const QString taken = text();
    clear();
    return taken;
}

void ScannerKeys::clear()
{
    m_buffer.clear();
    m_fastKeyCount = 0;
}

bool ScannedKeys::take(const QKeyEvent &key, quint32 quietMs)
{
    const quint32 stamp = key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
    const bool follows = m_lastCharacter && stamp - *m_lastCharacter < quietMs;
    if (writes(key))
        m_lastCharacter = stamp;
    return follows || key.isAutoRepeat();
}

bool isEnterKey(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.text() == u"\n";
}

void keepScansOffButtons(QWidget &window)
{
    constexpr quint32 quietMs = 350;
    previewKeys(window, [&window, keys = ScannedKeys()](const QKeyEvent &key) mutable {
        const bool isOfScan = keys.take(key, quietMs);
        const bool presses =
            key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        return isOfScan && presses && qobject_cast<QPushButton *>(window.focusWidget());
    });
}

QString FixDoubleKeystrokes(const QString &text)
{
    if (text.size() % 2)
        return text;
    QString single;
    for (qsizetype at = 0; at < text.size(); at += 2) {
        if (text[at] != text[at + 1])
            return text;
        single += text[at];
    }
    return single;
}

void previewKeys(QWidget &window, std::function<bool(const QKeyEvent &)> pressed)
{
    qApp->installEventFilter(new KeyPreview(window, std::move(pressed)));
    if (firstFilter())
        qApp->installEventFilter(firstFilter()); // the last one installed is the first to see an event
}

bool previewsKeys(const QWidget &window)
{
    return window.findChild<QObject *>(previewName, Qt::FindDirectChildrenOnly);
}

void previewKeysFirst(QObject *filter)
{
    firstFilter() = filter;
    qApp->installEventFilter(filter);
}

} // namespace widgets
