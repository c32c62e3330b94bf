/*
 * Converts between the texts a user types and the numbers, times and bit patterns a step holds.
 * Reading accepts a comma or a point whatever the setting; writing picks a mask by the size of the
 * number and swaps the separators for cells alone. A time shortened by StripTimeZeros still reads
 * with TimeTextToSeconds.
 */
#include "procedure_editor/core/values/numbertexts.h"

#include "formula_builder/language/commaform.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"

namespace editor {
namespace {

constexpr double secondsPerMinute = 60;
constexpr double secondsPerHour = 3600;

} // namespace

std::optional<double> StrToFloatAny(QStringView text)
{
    const auto value = platform::parseFloat(text.toString().replace(u',', u'.'));
    // A step stores floats, so a double beyond their range is refused instead of becoming
    // infinite.
    return value && std::abs(*value) <= std::numeric_limits<float>::max() ? value : std::nullopt;
}

double vbVal(QStringView text)
{
    for (; !text.isEmpty(); text.chop(1)) {
        if (const auto value = StrToFloatAny(text))
            return *value;
    }
    return 0;
}

QString FloatFormatFor(double value)
{
    const double size = std::abs(value);
    // Zero is caught here because the last mask below would give it an exponent. Above 10000 the
    // fraction is dropped.
    if (size == 0 || size > 10000)
        return "0";
    constexpr std::pair<double, const char *> masks[] = {
        {1, "0.0####"}, {0.1, "0.0#####"}, {0.01, "0.0######"}, {0.001, "0.0#######"}};
    for (const auto &[above, mask] : masks) {
        // The test is strict: exactly 1 gets six decimals, not five, and 0.05 gets seven.
        if (size > above)
            return mask;
    }
    return "0.0####E+0";
}

QString numberText(QStringView mask, double value, TextFor use)
{
    QString text = platform::formatMask(mask, value);
    if (use == TextFor::Cell && formulas::usesDecimalComma()) {
        // Both signs are swapped in one pass; two replacements in a row would turn them all into
        // the same one.
        for (QChar &character : text)
            character = character == u'.' ? u',' : character == u',' ? u'.' : character;
    }
    return text;
}

QString numberText(float value, TextFor use)
{
    return numberText(FloatFormatFor(value), asTyped(value), use);
}

int timeDecimals()
{
    return isNextGeneration() ? 6 : 4;
}

QString SecondsToTimeText(float seconds, TextFor use, int decimals)
{
    // Rounded first, or 59.99999 would show as 60 seconds.
    const double scale = std::pow(10.0, decimals);
    const double total = std::round(asTyped(seconds) * scale) / scale;
    // 3725.5 seconds are 1 hour, 2 minutes and 5.5 seconds: "01:02:05.5".
    const double hours = std::trunc(total / secondsPerHour);
    const double minutes = std::trunc((total - hours * secondsPerHour) / secondsPerMinute);
    const double rest = total - hours * secondsPerHour - minutes * secondsPerMinute;
    return numberText(u"00", hours) + u':' + numberText(u"00", minutes) + u':'
           + numberText(decimals > 0 ? "00." + QString(decimals, u'#') : "00", rest, use);
}

QString StripTimeZeros(QStringView text)
{
    QString stripped;
    for (const QChar character : text) {
        // A part of zeros vanishes whole, so "01:00:05" becomes "1::5"; TimeTextToSeconds reads
        // the empty part as 0.
        if (character != u'0' || (!stripped.isEmpty() && !stripped.endsWith(u':')))
            stripped += character;
    }
    return stripped;
}

std::optional<double> TimeTextToSeconds(QStringView text)
{
    const QList<QStringView> parts = text.split(u':');
    if (parts.size() != 3)
        return std::nullopt;
    double seconds = 0;
    for (const QStringView part : parts) {
        const std::optional<double> number = part.trimmed().isEmpty() ? 0 : StrToFloatAny(part);
        if (!number || *number < 0)
            return std::nullopt;
        // "1:2:5.5" runs through 1, 62 and 3725.5. Parts above 59 are allowed: "0:90:0" is 5400
        // seconds.
        seconds = seconds * secondsPerMinute + *number;
    }
    return seconds <= std::numeric_limits<float>::max() ? std::optional(seconds) : std::nullopt;
}

bool IsValidTimeText(QStringView text)
{
    constexpr double msPerMinute = 60000, toleranceMs = 2;
    if (!TimeTextToSeconds(text))
        return false;
    const double seconds = StrToFloatAny(text.sliced(text.lastIndexOf(u':') + 1)).value_or(0);
    // Rounding to milliseconds absorbs small errors: 59.9996 counts as 60000 and passes, while 30
    // leaves 30000 and fails.
    return !isFormationSystem() || std::fmod(std::nearbyint(seconds * 1000), msPerMinute) < toleranceMs;
}

QString BitsToText(quint16 Value, quint16 Mask, int Count)
{
    QString text;
    // An X hides the bit's value: Value 1 and Mask 4 over four bits give "10X0".
    for (int bit = 0; bit < Count; ++bit)
        text += Mask >> bit & 1 ? u'X' : Value >> bit & 1 ? u'1' : u'0';
    return text;
}

std::optional<BitPattern> TextToBits(QStringView text, int Count)
{
    if (text.size() != Count)
        return std::nullopt;
    BitPattern pattern;
    for (int bit = 0; bit < Count; ++bit) {
        // A masked bit keeps 0 in Value, so equal texts give equal patterns.
        if (text[bit].toUpper() == u'X')
            pattern.Mask |= 1 << bit;
        else if (text[bit] == u'1')
            pattern.Value |= 1 << bit;
        else if (text[bit] != u'0')
            return std::nullopt;
    }
    return pattern;
}

} // namespace editor
