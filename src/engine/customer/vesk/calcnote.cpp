/*
 * Turns the text of a step's note into the measurement it asks for. The arguments are split once
 * and then taken off the front one by one, so the order of the reads in parseCalcNote is the order
 * of the format. A missing argument reads as empty text, so a short note still parses.
 */
#include "engine/customer/vesk/calcnote.h"

#include "engine/customer/notedlimit.h"
#include "platform/texts/numbers.h"

#include <QStringList>

namespace engine::customer::vesk {
namespace {

constexpr float widestLimit = 2'000'000;
constexpr int highestJumpStep = 127;

// Commas between double quotes belong to their item.
QStringList itemsOf(const QString &text)
{
    QStringList items(1);
    bool isQuoted = false;
    for (const QChar character : text) {
        if (character == u'"')
            isQuoted = !isQuoted;
        else if (character == u',' && !isQuoted)
            items.emplace_back();
        else
            items.back() += character;
    }
    return items;
}

Limits limitsOf(const QString &lower, const QString &upper)
{
    return {platform::parseFloat(withoutUnit(lower)), platform::parseFloat(withoutUnit(upper))};
}

} // namespace

// A missing limit counts as two million either way. A value equal to a limit passes, and so does
// NaN, for which both comparisons are false.
bool Limits::areBrokenBy(float value) const
{
    return value > upper.value_or(widestLimit) || value < lower.value_or(-widestLimit);
}

std::optional<CalcNote> parseCalcNote(const QString &note)
{
    constexpr QLatin1String keyword("CALC::");
    if (!note.startsWith(keyword) || !note.contains(u'('))
        return std::nullopt;
    const QString text = note.sliced(keyword.size()).remove(u' ');
    QStringList items = itemsOf(text.section(u'(', 1).section(u')', 0, 0));
    const auto next = [&] { return items.isEmpty() ? QString() : items.takeFirst(); };

    CalcNote calc{.name = text.section(u'(', 0, 0)};
    if (calc.name == u"VAUX_EXT") {
        for (Limits &limits : calc.limits) {
            const QString item = next();
            limits = limitsOf(item.section(u'/', 0, 0), item.section(u'/', 1));
        }
    } else {
        // Taken in a statement of its own, because the order in which function arguments are
        // evaluated is not fixed.
        const QString lower = next();
        calc.limits.fill(limitsOf(lower, next()));
    }
    calc.cycles = next();
    const QString action = next().toUpper();
    calc.stops = action == u"T";
    // "J4" gives 4, while "J0" and "J128" leave jumpStep unset, so that a failure is only
    // recorded.
    if (const int step = platform::parseInt(action.mid(1)).value_or(0);
        action.startsWith(u'J') && step >= 1 && step <= highestJumpStep)
        calc.jumpStep = step;
    calc.sums = next().toUpper() != u"S";
    return calc;
}

} // namespace engine::customer::vesk
