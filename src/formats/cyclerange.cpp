/*
 * Parses a choice of cycles into spans and steps, and tests cycles against them. The text is
 * reduced to digits, "*", "," and "-" and then read twice: as it stands for holds(), and with
 * dashes in place of commas for spans(). Items keeps only numbers, so the texts needn't outlive
 * the constructor.
 */
#include "formats/cyclerange.h"

#include "formats/rangetext.h"

#include <QString>

#include <algorithm>
#include <limits>

namespace formats {

namespace {

constexpr qint64 noEnd = std::numeric_limits<qint64>::max();

// No digits are 0, and too many of them the largest number.
qint64 takeNumber(QByteArrayView &text)
{
    const auto end = std::ranges::find_if_not(text, isDigit);
    const QByteArrayView digits = text.first(end - text.begin());
    text = text.sliced(digits.size());
    bool fits = true;
    const qint64 number = digits.toLongLong(&fits);
    return fits || digits.isEmpty() ? number : noEnd;
}

QByteArray keptOf(QStringView text)
{
    if (text.isEmpty() || text.contains(u"all", Qt::CaseInsensitive))
        return "0-" + QByteArray::number(noEnd);
    QByteArray kept = text.toLatin1();
    kept.removeIf([](char each) { return !isDigit(each) && each != '*' && each != ',' && each != '-'; });
    return kept;
}

} // namespace

// From "3,9" the second reading makes "3-9", one span that also has 4 to 8.
CycleRange::CycleRange(QStringView text) : m_chosen(keptOf(text)), m_spanned(keptOf(text).replace(',', '-'))
{
    // Each cycle above 1 is a multiple of 1.
    if (!m_spanned.steps.empty())
        m_spanned.steps = {1};
}

CycleRange::Items::Items(QByteArrayView text)
{
    // Each kind of character that keptOf lets through is consumed somewhere in this loop. Another
    // kind would keep it from ending.
    while (!text.isEmpty()) {
        if (skipAll(text, '*')) { // not behind a number of its own
            skipAll(text, ',');
            continue;
        }
        const bool hasNumber = isDigit(text.front());
        const qint64 first = takeNumber(text);
        if (hasNumber && text.startsWith('*')) {
            text = text.sliced(1);
            // A step of 0 would make hold() divide by zero.
            if (first > 0)
                steps.push_back(first);
        } else {
            // An end that is missing or too low becomes the start: "10-" and "10-5" are both just
            // 10. A missing start is 0.
            spans.push_back({first, skipAll(text, '-') ? std::max(takeNumber(text), first) : first});
        }
        skipAll(text, ',');
    }
}

bool CycleRange::Items::hold(qint64 cycle) const
{
    return std::ranges::any_of(spans, [&](Span span) { return cycle >= span.first && cycle <= span.last; })
           || (cycle > 1 && std::ranges::any_of(steps, [&](qint64 step) { return cycle % step == 0; }));
}

} // namespace formats
