/*
 * Collects keys into one text and hands it over once the quiet time has passed, or when a key
 * comes after such a gap. Gaps are measured by the keys' own stamps, so keys that waited behind
 * other work aren't split. Both ways end in finish, which drops a single key.
 */
#include "widgets/fields/scans/keyburst.h"

#include <QKeyEvent>

namespace widgets {
namespace {

constexpr qsizetype mostKeys = 1000;
// When the thread was held up in mid-scan, the rest of the keys wait behind the timer.
constexpr int lastCallMs = 20;

} // namespace

KeyBurst::KeyBurst(int quietMs, Scanned scanned, KeyedText::Reading reading)
    : m_quietMs(quietMs), m_scanned(std::move(scanned)), m_reading(std::move(reading))
{
    m_quiet.setSingleShot(true);
    m_quiet.setTimerType(Qt::PreciseTimer); // others may be early
    m_quiet.callOnTimeout([this] { m_lastCall.start(lastCallMs); });
    m_lastCall.setSingleShot(true);
    m_lastCall.callOnTimeout([this] { finish(); });
}

bool KeyBurst::add(const QKeyEvent &key)
{
    const bool corrects = key.key() == Qt::Key_Backspace && m_keys.size() > 0;
    if (!corrects && !writes(key))
        return false;
    const auto stamp = quint32(key.timestamp());
    // Unsigned, so the gap holds when the clock wraps around. A Backspace sets the stamp too, and
    // the next gap counts from it.
    const quint32 gap = stamp - std::exchange(m_lastStamp, stamp);
    if (corrects)
        m_keys.takeBack();
    else if (gap >= quint32(m_quietMs))
        finish();
    // Keys beyond the limit are dropped, yet they still put off the end.
    if (!corrects && m_keys.size() < mostKeys)
        m_keys.add(KeyedText::Key(key, gap));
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
    // Emptied before the call, so a key added during it begins a new text.
    if (const KeyedText keys = std::exchange(m_keys, {}); keys.size() > 1)
        m_scanned(keys.text(m_reading), keys.written());
}

} // namespace widgets
