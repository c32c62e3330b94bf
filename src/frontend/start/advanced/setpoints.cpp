/*
 * Checks a value typed into the step table against what the channel can run, and gives back the
 * text to store. The text becomes a number first; the step's type and current range then give the
 * highest current, from which the bounds for power and resistance follow too. A refusal comes back
 * as a failure with its text.
 */
#include "frontend/start/advanced/setpoints.h"

#include "frontend/start/rules/fieldtexts.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/procedures/stepparam.h"

namespace frontend::start {
namespace {

constexpr char invalidEntry[] = "Invalid entry";

// 0 where the step has no such range.
double rangeRatio(const QString &options, const records::CdParm &charge)
{
    // Range 0 shares Ratio4 with range 4, and a number from 5 up gives 0.
    const std::array ratios{charge.Ratio4, charge.Ratio1, charge.Ratio2, charge.Ratio3, charge.Ratio4};
    const auto range = platform::roundTo<quint8>(leadingNumber(options));
    return range && *range < ratios.size() ? ratios[*range] : 0;
}

Result<void> within(bool holds, const QString &quantity)
{
    return holds ? Result<void>() : failure("The entered " + quantity + " is out of range");
}

Result<void> checkLimits(const SetPointEntry &entry, float value, const records::TVBChParm &channel)
{
    const bool charges = entry.stepType == u"Charge";
    if (!charges && entry.stepType != u"Dischrge" && entry.stepType != u"AC Imp")
        return failure("Cannot edit this mode");
    const double ratio = rangeRatio(entry.options, channel.chg);
    if (ratio == 0)
        return failure(invalidEntry);

    // With an Imax of 10 and a ratio of 4 the current may reach 2.5; at a maxV of 5 that allows a
    // power of 12.5 and a resistance from 2 up.
    const auto current = float((charges ? channel.chg.Imax : channel.dis.Imax) / ratio);
    if (entry.mode == u"Current")
        return within(value >= 0 && value <= current, "current");
    if (entry.mode == u"Voltage")
        return within(charges ? value <= channel.maxV : value >= channel.minV, "voltage");
    if (entry.mode == u"Power")
        return within(value <= current * channel.maxV, "power");
    if (entry.mode == u"Resis")
        return within(current > 0 && value >= channel.maxV / current, "resistance");
    return failure(invalidEntry);
}

} // namespace

Result<QString> checkSetPoint(const SetPointEntry &entry, const records::TVBChParm &channel)
{
    const QString typed = entry.typed.trimmed().replace(u',', u'.');
    const std::optional<double> number = platform::parseFloat(typed);
    // Written as a negation so that NaN is refused as well; a larger number wouldn't fit the float
    // below.
    if (!number || !(std::abs(*number) <= std::numeric_limits<float>::max()))
        return failure(invalidEntry);
    if (const Result<void> clear = platform::checkIsClear(entry.typed, "ohms");
        !clear && entry.mode == u"Resis")
        return tl::unexpected(clear.error());
    return checkLimits(entry, float(*number), channel).and_then([&]() -> Result<QString> {
        constexpr qsizetype width = sizeof records::StepParam::Value;
        // The typed text is kept if it fits; "0.50000000" has ten characters, too many for eight,
        // so the number's own format is tried next.
        for (const QString &text : {typed, platform::formatGeneral(*number)}) {
            if (text.size() <= width)
                return text;
        }
        return failure(invalidEntry);
    });
}

} // namespace frontend::start
