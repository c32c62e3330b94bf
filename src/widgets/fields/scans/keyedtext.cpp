/*
 * Holds the keys of a text, with what each one wrote and its letter on a US keyboard, and decides
 * which reading counts. text keeps to what was written unless scanned differs from it and either
 * the speed or a label speaks for a scanner. The choice is made for the whole text, not letter by
 * letter.
 */
#include "widgets/fields/scans/keyedtext.h"

#include "platform/keyboard.h"

#include <QKeyEvent>

namespace widgets {
namespace {

bool isOtherLetter(QChar letter)
{
    const QChar::Script script = letter.script();
    const bool isLatin =
        script == QChar::Script_Latin || script == QChar::Script_Common || script == QChar::Script_Inherited;
    // A digit beyond 9, such as a full-width one, is another letter even if its script is common
    // to all.
    return !isLatin || (letter.isDigit() && letter > u'9');
}

bool isLatin(const QString &text)
{
    return std::ranges::none_of(text, isOtherLetter);
}

} // namespace

KeyedText::Key::Key(const QKeyEvent &key, quint32 gap)
    : written(key.text()),
      placed(platform::usLetterAt(key.nativeScanCode(), key.modifiers().testFlag(Qt::ShiftModifier))),
      gap(gap)
{}

void KeyedText::takeBack()
{
    if (!m_keys.empty())
        m_keys.pop_back();
}

void KeyedText::removeFirst(qsizetype keys)
{
    m_keys.erase(m_keys.begin(), m_keys.begin() + keys);
}

KeyedText KeyedText::last(qsizetype keys) const
{
    KeyedText end = *this;
    // Asked for the last 100 of 30 keys, this removes none.
    end.removeFirst(std::clamp<qsizetype>(size() - keys, 0, size())); // a key may write several letters
    return end;
}

QString KeyedText::written() const
{
    QString text;
    for (const Key &key : m_keys)
        text += key.written;
    return text;
}

QString KeyedText::placed() const
{
    QString text;
    for (const Key &key : m_keys)
        text += key.placed.isNull() ? key.written : QString(key.placed);
    return text;
}

QString KeyedText::scanned() const
{
    const QString here = written(), there = placed();
    // A single key that wrote another letter and has no place keeps `there` from being Latin, and
    // then the written text stands.
    return isLatin(here) || !isLatin(there) ? here : there;
}

QString KeyedText::text(const Reading &reading) const
{
    const QString here = written(), there = scanned();
    const bool isScanned =
        here != there && (isAsFastAsScanned(reading.namesAreTyped) || reading.isLabel(there));
    return isScanned ? there : here;
}

// Scanners may pause within a code, and people are fast with some pairs of letters.
bool KeyedText::isAsFastAsScanned(bool namesAreTyped) const
{
    constexpr quint32 atOnceMs = 5, scannerMs = 50, surelyScannerMs = 35;
    const auto gaps = size() - 1;
    const auto countOf = [&](quint32 longest) {
        // The first key's gap is the time before the text, so it doesn't count.
        return std::ranges::count_if(m_keys.begin() + 1, m_keys.end(),
                                     [&](const Key &key) { return key.gap <= longest; });
    };
    // Three quarters of the gaps must be short: 8 keys have 7 gaps, of which 5 are too few (20 <
    // 21) and 6 are enough (24). Asking for the number of gaps first also keeps countOf from an
    // empty text.
    if (gaps < 2 || 4 * countOf(namesAreTyped ? surelyScannerMs : scannerMs) < 3 * gaps)
        return false;
    // Of 7 gaps, 4 within 5 ms are too many, as 8 isn't below 7: such a text came all at once.
    return !namesAreTyped || 2 * countOf(atOnceMs) < gaps;
}

bool writes(const QKeyEvent &key)
{
    const QString text = key.text();
    return !text.isEmpty() && (text.front().isPrint() || text.front().category() == QChar::Other_Format);
}

} // namespace widgets
