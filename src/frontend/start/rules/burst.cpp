/*
 * Judges by timing and content whether a run of keys was typed for its field or came from a
 * scanner as a code. isMeantForField picks the test by the kind of field: numbers go through
 * isNumber or numberGoesOn, texts through goesOn. numberBeforeCode instead looks for the place to
 * cut a run that holds both. Nothing is remembered between calls, so the caller hands in the last
 * text. A burst needs at least one press, and as many presses as keys.
 */
#include "frontend/start/rules/burst.h"

#include "frontend/start/rules/typedkeys.h"
#include "platform/texts/text.h"
#include "widgets/fields/scans/scanner.h"

#include <QRegularExpression>

namespace frontend::start {
namespace {

using widgets::ScannerKeys;

constexpr quint32 lagMs = 800;  // a remote desktop has the next piece of a text sooner than a scanner a code
constexpr quint32 handMs = 120; // a key: nobody types a name with digits faster on average

bool isTypedByHand(const Burst &burst)
{
    // The first gap reaches back to before the burst and says nothing about its speed. A single
    // key leaves no gaps and so passes as typed by hand.
    return std::ranges::all_of(burst.presses.sliced(1),
                               [](const KeyPress &key) { return key.gap > ScannerKeys::textFieldMs; });
}

// A piece of a text that is being typed is no longer than the time since the last piece allows.
bool isNextCode(const Burst &burst, const QString &lastText)
{
    const QString &keys = burst.keys;
    if (isAlike(lastText, keys))
        return true;
    const quint32 gap = burst.start().gap;
    // Six keys take a hand 5 * 120 = 600 ms. After 400 ms they came too soon, after 900 ms later
    // than lagMs, and only from 600 to 800 ms do they pass as a piece of text. From eight keys on
    // (840 ms) no such span is left.
    const bool isTooSoon = gap < handMs * quint32(keys.size() - 1) && !platform::trim(keys).contains(u' ');
    return hasDigit(keys) && !burst.start().text.endsWith(u' ') && (gap > lagMs || isTooSoon);
}

bool fitsNumber(const Burst &burst, const QString &text)
{
    return burst.field == Burst::Current ? isCurrent(text) : isAmount(text);
}

bool isNumber(const Burst &burst)
{
    // Where a code comes at once with the C-rate before it, nobody can part them, but "Start" refuses them.
    const bool isBeforeCode = burst.field == Burst::Current && burst.isAtOnce()
                              && beginsWithDecimal(burst.keys) && !beginsWithCapacity(burst.keys);
    return isBeforeCode
           || (fitsNumber(burst, burst.keys) && (burst.start().awaitsNumber || isDecimal(burst.keys)));
}

bool numberGoesOn(const Burst &burst, const QString &lastText)
{
    // The new keys must fit by themselves and also joined to what the field held before them, or
    // the sum could leave the field's range.
    return burst.start().isBehindText && burst.isAtOnce() && fitsNumber(burst, burst.keys)
           && fitsNumber(burst, burst.start().text + burst.keys)
           && (isDecimal(burst.keys) || !isNextCode(burst, lastText));
}

// Codes have digits. Few have three words, and hardly one of those a word in small letters.
bool isProse(const Burst &burst)
{
    const QString &keys = burst.keys;
    const bool isRemark = burst.isAtOnce() && burst.field == Burst::Text;
    // A sentence needs just one of the three signs to be prose; other keys must have come at once
    // into a text field and be free of digits.
    return isSentence(keys) ? isRemark || !hasDigit(keys) || hasSmallWord(keys) : isRemark && !hasDigit(keys);
}

} // namespace

quint32 Burst::averageGap() const
{
    quint32 duration = 0;
    for (qsizetype key = 1; key < presses.size(); ++key)
        duration += presses[key].gap;
    // Gaps of 900, 10, 20 and 30 ms give 60 / 3 = 20, as the first is left out. The divisor is at
    // least 1, so a single key gives 0.
    return duration / quint32(std::max<qsizetype>(presses.size() - 1, 1));
}

bool Burst::isAtOnce() const
{
    const QList<KeyPress> others = presses.sliced(1);
    // Half of the gaps behind the first are enough: two of four give 4 >= 4. A single key gives 0
    // >= 0 and counts as at once.
    return 2 * std::ranges::count_if(others, &KeyPress::isAtOnce) >= others.size();
}

bool isCodeBehindCurrent(const Burst &burst)
{
    static const QRegularExpression fourDigits(R"(\A\d{4}\z)");
    if (burst.field != Burst::Current || !fourDigits.match(burst.keys).hasMatch())
        return false;
    const KeyPress &start = burst.start();
    // With nothing marked and the cursor at the end, the digits would be appended to the C-rate.
    const bool isBehindDecimal =
        isDecimal(start.text) && start.marked == 0 && start.cursor == start.text.size();
    return isBehindDecimal && start.gap > lagMs && burst.averageGap() <= ScannerKeys::shortCodeMs
           && !burst.isAtOnce();
}

qsizetype numberBeforeCode(const Burst &burst)
{
    constexpr qsizetype shortest = ScannerKeys::leastFastKeys + 1;
    // The press at the cut knows what the field held by then, so the number typed before it can be
    // checked as the field's text.
    if (const qsizetype before = burst.keys.size() - shortestCode;
        before > 0 && isCodeBehindCurrent(burst.from(before)))
        return before;
    if (beginsWithCapacity(burst.keys))
        return 0;
    // Tries the longest number first, leaves at least `shortest` keys for the code, and wants two
    // or more for the number.
    for (qsizetype end = burst.keys.size() - shortest; end > 1; --end) {
        const bool isBehindNumber = isDecimal(burst.keys.first(end)) && burst.keys[end - 1].isDigit();
        if (!isBehindNumber || burst.presses[end].gap < ScannerKeys::slowKeyMs)
            continue;
        const Burst number = burst.first(end), code = burst.from(end);
        const bool isFromAfar = number.isAtOnce() && code.isAtOnce() && number.start().isInPlaceOfText();
        // Either both parts came as blocks and the number replaced the field's text, or the number
        // has only slow gaps and the code a fast average.
        if (isFromAfar || (isTypedByHand(number) && code.averageGap() <= ScannerKeys::textFieldMs))
            return end;
    }
    return 0;
}

bool isMeantForField(const Burst &burst, const QString &lastText)
{
    const bool isForField = burst.start().isInPlaceOfText();
    switch (burst.field) {
    case Burst::None:
        return false;
    case Burst::Date:
        return isDate(burst.keys);
    case Burst::Number:
    case Burst::Current:
        // Keys that replace the text must be a number by themselves; otherwise they have to
        // continue the one that stands there.
        return isForField ? isNumber(burst) : numberGoesOn(burst, lastText);
    case Burst::Text:
    case Burst::Name:
        return isForField || goesOn(burst, lastText);
    }
    return false;
}

bool goesOn(const Burst &burst, const QString &lastText)
{
    // A separator in front or prose settles it before any timing is looked at. front() needs at
    // least one key.
    if (QStringView(u" -,./_").contains(burst.keys.front()) || isProse(burst))
        return true;
    const KeyPress &start = burst.start();
    const bool isBehindText = start.isBehindNotice || (start.isBehindText && burst.isAtOnce());
    const bool isBehindInitial = burst.field == Burst::Name && start.text.size() == 1 && start.gap <= lagMs;
    return isBehindText && (isBehindInitial || !isNextCode(burst, lastText));
}

bool mayEndText(const Burst &burst)
{
    if (platform::trim(burst.keys).size() < shortestCode || !hasDigit(burst.keys) || isDecimal(burst.keys))
        return true;
    const bool isNumberField = burst.field == Burst::Number || burst.field == Burst::Current;
    // Within lagMs the keys may still belong to the text before them; later, only a number that
    // suits its field is let through.
    const bool fits = burst.start().gap <= lagMs || (isNumberField && fitsNumber(burst, burst.keys));
    return burst.field != Burst::None && burst.isAtOnce() && fits;
}

} // namespace frontend::start
