/*
 * Judges a burst of keys by its form alone: whether it ends in a label, or looks like an amount, a
 * date, a sentence or a cell's code. The tests are independent of each other and keep no state but
 * their patterns, which are built once. Several may be true of the same keys, so the caller has to
 * weigh them.
 */
#include "frontend/start/rules/typedkeys.h"

#include "frontend/start/rules/folders.h"
#include "frontend/startup/operator/labels.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/text.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/fields/typeddate.h"

#include <QLocale>
#include <QRegularExpression>

namespace frontend::start {

QString withoutDoubles(const QString &keys)
{
    const QString single = widgets::FixDoubleKeystrokes(keys);
    return single.size() < shortestCode ? keys : single;
}

std::optional<Label> labelAtEnd(const QString &keys)
{
    static const QRegularExpression known(
        R"(\A(?:\d{8}\.CHANNEL|(?:)" + labels::commandLabels(false).join(u'|').remove(labels::commandEnding)
            + R"()\.CMD)\z)",
        QRegularExpression::CaseInsensitiveOption);
    const auto codeFrom = [&](qsizetype key) { return platform::trim(withoutDoubles(keys.sliced(key))); };
    // The start moves from left to right, so the longest ending that is a label wins. In
    // "ab12345678.CHANNEL" that is found at key 2 and takes 16 keys. The count is of keys as they
    // arrived, with doubles and blanks.
    for (qsizetype key = 0; key < keys.size(); ++key) {
        if (const QString code = codeFrom(key); known.match(code).hasMatch())
            return Label{code, keys.size() - key};
    }
    // Labels that the pattern doesn't know are accepted only if they fill all the keys. The code
    // keeps its case; only the comparison is in capitals.
    const QString whole = codeFrom(0), upper = whole.toUpper();
    return isCommandLabel(upper) || isChannelLabel(upper) ? std::optional(Label{whole, keys.size()})
                                                          : std::nullopt;
}

bool isProcedureLabel(const QString &code)
{
    return code.endsWith(procedureExtension, Qt::CaseInsensitive)
           || code.endsWith(regimeExtension, Qt::CaseInsensitive);
}

bool isAmount(const QString &keys)
{
    // Without a decimal sign or colon an amount has at most seven characters, so "12345678" is
    // none. "00821" is filled up with zeros and is a code, but "0500 mA" remains an amount because
    // of its unit.
    static const QRegularExpression filledUp(R"(\A0\d+(?! m) ?\p{L}*\z)"),
        amount(R"(\A(?=.{1,7}\z|.*[.,:])[-+]?[\d.,: ]*\d ?\p{L}{0,5}\z)");
    return amount.match(keys).hasMatch() && !filledUp.match(keys).hasMatch();
}

bool isCurrent(const QString &keys)
{
    // Four digits or more count as thousands unless an "m" or a closing blank follows: "10000" is
    // no current, "1500 mA" is. The possessive {3,}+ keeps "15000mA" from matching by its first
    // four digits.
    static const QRegularExpression thousand(R"(\A[-+]?\d( ?\d){3,}+(?! ?m| \z))");
    return isAmount(keys) && !thousand.match(keys).hasMatch();
}

bool isDecimal(const QString &keys)
{
    static const QRegularExpression sign("[.,:]");
    return isAmount(keys) && keys.contains(sign);
}

bool beginsWithDecimal(const QString &keys)
{
    static const QRegularExpression decimal(R"(\A[-+]?\d*[.,]\d)");
    return decimal.match(keys).hasMatch();
}

bool beginsWithCapacity(const QString &keys)
{
    // Case matters here: "2500mAh-17" begins with a capacity, "2500MAH-17" doesn't.
    static const QRegularExpression capacity(R"(\A\d+([.,]\d+)? ?m?[AW]h)");
    return capacity.match(keys).hasMatch();
}

bool isDate(const QString &keys)
{
    // The \2 demands the same separator twice, so "12.03-24" is no date.
    static const QRegularExpression date(R"(\A(\d+)([./ -])(\d+|\p{L}{3,})\2(\d+)\z)"),
        day(R"(\A(0?[1-9]|[12]\d|3[01])\z)"), year(R"(\A(19|20)?\d\d\z)");
    const QStringList parts = date.match(keys).capturedTexts();
    if (parts.isEmpty())
        return false;
    const QString &first = parts[1], &month = parts[3], &last = parts[4];
    // A middle number may be up to 31, which admits the day there as well: "25.03.2024",
    // "03/25/2024" and "2024-03-25" all pass.
    return (day.match(month).hasMatch() || widgets::monthNamed(month, QLocale()))
           && ((day.match(first).hasMatch() && year.match(last).hasMatch())
               || (year.match(first).hasMatch() && day.match(last).hasMatch()));
}

bool isSentence(const QString &keys)
{
    return keys.split(u' ', Qt::SkipEmptyParts).size() >= 3;
}

bool hasSmallWord(const QString &keys)
{
    static const QRegularExpression word(R"((\A| )\p{Ll}{2,}( |\z))");
    return word.match(keys).hasMatch();
}

bool hasDigit(const QString &keys)
{
    return std::ranges::any_of(keys, [](QChar key) { return key.isDigit(); });
}

bool isAlike(const QString &one, const QString &other)
{
    static const QRegularExpression number(R"(\d+)"), letter(R"(\p{L})");
    // Each number shrinks to one "0" whatever its length, but letters are replaced one by one:
    // "CELL-99" and "CELL-100" both become "aaaa-0".
    const auto shapeOf = [](QString code) { return code.replace(number, "0").replace(letter, "a"); };
    // Equal keys are alike whatever they say. Otherwise amounts are left out, as "10.5" and "12.5"
    // share a shape without being codes.
    return one == other || (shapeOf(one) == shapeOf(other) && hasDigit(other) && !isAmount(other));
}

} // namespace frontend::start
