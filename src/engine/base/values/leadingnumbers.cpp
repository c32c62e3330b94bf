/*
 * Reads the number at the start of a text and ignores what follows it. scanNumber finds how far
 * the number reaches, ParseLeadingNumber trims first and keeps only the value, and ParseHmsTime
 * applies that to the parts between colons.
 */
#include "engine/base/values/leadingnumbers.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::base {
namespace {

qsizetype skipDigits(QStringView text, qsizetype at)
{
    while (at < text.size() && text[at] >= u'0' && text[at] <= u'9')
        ++at;
    return at;
}

qsizetype skipOneOf(QStringView text, qsizetype at, QStringView characters)
{
    return at < text.size() && characters.contains(text[at]) ? at + 1 : at;
}

} // namespace

NumberScan scanNumber(QStringView text)
{
    // Sign, digits, point and digits, where each may be absent. For "1.5E3 V" this is 3; the
    // exponent then moves the stop to 5 and the value to 1500.
    const qsizetype mantissaEnd =
        skipDigits(text, skipOneOf(text, skipDigits(text, skipOneOf(text, 0, u"+-")), u"."));
    const std::optional<double> mantissa = platform::parseFloat(text.first(mantissaEnd));
    const qsizetype marker = skipOneOf(text, mantissaEnd, u"Ee");
    if (!mantissa || marker == mantissaEnd)
        return {.value = mantissa.value_or(0), .stop = mantissaEnd};

    const qsizetype digits = skipOneOf(text, marker, u"+-");
    const qsizetype stop = skipDigits(text, digits);
    // "2E+" gives 2 with the stop at 3, behind the sign.
    if (stop == digits)
        return {.value = *mantissa, .stop = stop, .emptyExponent = true};
    // Beyond the range of a double: let every upper bound refuse it.
    return {.value = platform::parseFloat(text.first(stop)).value_or(HUGE_VAL), .stop = stop};
}

double ParseLeadingNumber(QStringView text)
{
    return scanNumber(platform::trim(text)).value;
}

double ParseHmsTime(QStringView text)
{
    const QList<QStringView> parts = text.split(u':');
    const bool hasMinutes = parts.size() > 2;
    const double hours = parts.size() > 1 ? ParseLeadingNumber(parts[0]) : 0;
    const double minutes = hasMinutes ? ParseLeadingNumber(parts[1]) : 0;
    // With two parts the second is seconds, not minutes: "1:30" is 3630 s, or 36300000 units.
    const double seconds = ParseLeadingNumber(hasMinutes ? parts[2] : parts.last());
    return std::nearbyint(((hours * 60 + minutes) * 60 + seconds) * timeUnitsPerSecond);
}

} // namespace engine::base
