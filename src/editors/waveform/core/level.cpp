/*
 * Turns the numbers of levels into the short texts of a waveform file and back, and works out when
 * each level starts. FormatValue picks a mask by magnitude to keep the text short, and valueText
 * then drops the zeros that tell nothing. Start times are derived from the durations, so CalcTimes
 * has to run again after a duration or the order of the levels changes.
 */
#include "editors/waveform/core/level.h"

#include "formats/waveform/levelline.h"
#include "platform/texts/numbermask.h"

#include <limits>

namespace waveform {
namespace {

struct Pattern {
    float above; // the magnitude
    platform::NumberMask positive;
    platform::NumberMask negative; // a digit less, for the sign
};

const Pattern &patternOf(float magnitude)
{
    using platform::NumberMask;
    // The first match wins, so the bounds go from the largest down. 123.456 passes 99.9 and may
    // have four decimals, eight characters with its digits and the point; -123.456 gets three,
    // which leaves room for the sign.
    static const Pattern patterns[] = {
        {10000.0F, NumberMask("0"), NumberMask("0")},
        {999.9F, NumberMask("0.0##"), NumberMask("0.0#")},
        {99.9F, NumberMask("0.0###"), NumberMask("0.0##")},
        {9.99F, NumberMask("0.0####"), NumberMask("0.0###")},
        {0.001F, NumberMask("0.0#####"), NumberMask("0.0####")},
    };
    static const Pattern small{0, NumberMask("0.0##E+0"), NumberMask("0.0#E+0")};
    const auto *found =
        std::ranges::find_if(patterns, [&](const Pattern &each) { return magnitude > each.above; });
    return found == std::end(patterns) ? small : *found;
}

} // namespace

void CalcTimes(Levels &levels)
{
    double time = 0;
    for (TQWFStep &level : levels) {
        level.Time = time;
        time += level.Duration;
    }
}

QString FormatValue(float value)
{
    constexpr float smallest = 1e-9F;
    const float magnitude = std::abs(value);
    // Put as a negation so that NaN ends as 0 too.
    if (!(magnitude >= smallest))
        return "0";
    QString text;
    const Pattern &pattern = patternOf(magnitude);
    (value < 0 ? pattern.negative : pattern.positive).appendTo(text, double(value));
    return text;
}

QString TrimZeros(QString text)
{
    // Without a point the zeros count: 100 stays, while 2.50 becomes 2.5 and 2.0 becomes 2.
    if (!text.contains(u'.') || !text.endsWith(u'0'))
        return text;
    while (text.endsWith(u'0'))
        text.chop(1);
    if (text.endsWith(u'.'))
        text.chop(1);
    return text;
}

QString valueText(float value)
{
    return TrimZeros(FormatValue(value));
}

std::optional<double> numberIn(std::string_view text)
{
    constexpr double largest = std::numeric_limits<float>::max();
    const std::optional<double> number = formats::levelNumber(text);
    // False for NaN too, so a caller can cast what it gets to a float.
    return number && std::abs(*number) <= largest ? number : std::nullopt;
}

std::optional<double> numberIn(QStringView text)
{
    return numberIn(std::string_view(text.toUtf8()));
}

} // namespace waveform
