/*
 * Turns a time offset into text with a fitting unit, and reads such text back into seconds. Both
 * directions use the one table of units, so a unit added there is written and read alike.
 */
#include "datamgmt/core/content/timeoffset.h"

#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace datamgmt {
namespace {

struct Unit {
    const char *name;
    double seconds;
    double below; // up to this offset it is the one to show
};
constexpr Unit units[] = {{"us", 1e-6, 1e-3}, {"ms", 1e-3, 1},      {"s", 1, 600},
                          {"min", 60, 7200},  {"h", 3600, 259'200}, {"d", 86'400, HUGE_VAL}};

} // namespace

QString timeOffsetText(float seconds)
{
    // Zero is below the first limit and would be shown in us.
    if (seconds == 0)
        return "0.0 s";
    const Unit &unit =
        *std::ranges::find_if(units, [&](const Unit &u) { return std::abs(seconds) < u.below; });
    return platform::formatMask(u"0.0###", seconds / unit.seconds) + ' ' + unit.name;
}

std::optional<float> readTimeOffset(const QString &text)
{
    static const QRegularExpression pattern("^\\s*(.*?)\\s*([a-z]*)\\s*$",
                                            QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = pattern.match(text);
    const QString number = match.captured(1).replace(u',', u'.'), name = match.captured(2).toLower();
    // Blank text means no offset.
    if (number.isEmpty() && name.isEmpty())
        return 0;
    const auto unit = std::ranges::find(units,
                                        name.isEmpty() ? "s"
                                        : name == u"m" ? "min"
                                                       : name,
                                        &Unit::name);
    const std::optional<double> value = platform::parseFloat(number);
    // Checked as a float, since a finite double may still be too large for one. "1,5 m" gives 1.5
    // * 60 = 90.
    if (unit == std::end(units) || !value || !std::isfinite(float(*value * unit->seconds)))
        return std::nullopt;
    return float(*value * unit->seconds);
}

} // namespace datamgmt
