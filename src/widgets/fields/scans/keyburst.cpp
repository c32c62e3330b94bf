#include "widgets/fields/scans/keyburst.h"

#include <QKeyEvent>

namespace widgets {
namespace {

constexpr qsizetype mostKeys = 1000;
// When the thread was held up in mid-scan, the rest of the keys wait behind the timer.
constexpr int lastCallMs = 20;

} // namespace

KeyBurst::KeyBurst(int quietMs, std::function<void(const QString &)> scanned)
    : m_quietMs(quietMs), m_scanned(std::move(scanned))
{
    m_quiet.setSingleShot(true);
    m_quiet.setTimerType(Qt::PreciseTimer); // others may be early
    m_quiet.callOnTimeout([this] { m_lastCall.start(lastCallMs); });
    m_lastCall.setSingleShot(true);
    m_lastCall.callOnTimeout([this] { finish(); });
}

bool KeyBurst::add(const QKeyEvent &key)
{
    const QString text = key.text();
    const bool corrects = key.key() == Qt::Key_Backspace && !m_keys.isEmpty();
    if (!corrects && (text.isEmpty() || !text.front().isPrint()))
        return false;
    const auto stamp = quint32(key.timestamp());
    const bool isLate = stamp - std::exchange(m_lastStamp, stamp) >= quint32(m_quietMs);
    if (corrects)
        m_keys.chop(1);
    else if (isLate)
        finish();
    if (!corrects && m_keys.size() < mostKeys)
        m_keys += text;
    m_lastCall.stop();
    m_quiet.start(m_quietMs);
    return true;
}

void KeyBurst::clear()
{
    m_keys.clear();
}

void KeyBurst::finish()
{
    if (const QString keys = std::exchange(m_keys, {}); keys.size() > 1)
        m_scanned(keys);
}

} // namespace widgets
