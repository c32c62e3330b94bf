/*
 * Chooses round divisions for the axes of printed graphs and lists their ticks and labels. An axis
 * comes from scaledX, scaledY or fixedAxis and can then pass through withCells for what was typed.
 * The automatic scale counts the span in units of a power of ten and looks up the step for that
 * count.
 */
#include "datamgmt/reports/graph/axis.h"

#include "platform/texts/numbers.h"
#include "widgets/fields/form.h"

#include <span>

namespace datamgmt {
namespace {

constexpr double rounding = 1e-9; // of a division: what is lost by counting in tenths
constexpr int mostTicks = 1000;

struct Steps {
    double upTo; // the axis's span, in units of its power of ten
    double factor;
    int minorDiv;
};
constexpr double beyond = std::numeric_limits<double>::infinity();
// Rows stand in rising order and the first that fits is taken, so the last must fit everything.
constexpr Steps stepsOfX[] = {{1, 0.2, 4}, {2, 0.4, 4}, {4, 0.5, 5}, {7, 1, 5}, {9, 1.5, 3}, {beyond, 2, 4}};
constexpr Steps stepsOfY[] = {{1, 0.05, 5}, {2, 0.1, 5}, {5, 0.5, 5}, {7, 1, 5}, {9, 1.5, 3}, {beyond, 2, 4}};

// One more where a label would else be rounded to another number: 1.5 to 2.
int decimalsFor(double div)
{
    const int usual = div < 0.001 ? 4 : div < 0.01 ? 3 : div < 0.1 ? 2 : div < 1 ? 1 : 0;
    const double shown = div * std::pow(10, usual);
    // A division of 1.5 would get no decimals; it isn't whole, so it gets one.
    return usual + (std::abs(shown - std::round(shown)) > 1e-6 * shown);
}

GraphAxis scaled(const QString &title, double min, double max, std::span<const Steps> steps)
{
    const double span = std::abs(max - min);
    if (!(span > 0) || !std::isfinite(span))
        return {.title = title};
    constexpr double smallSpan = 0.1;
    // Makes the span 1 to 10 units: 50 is 5 tens. Below 0.1, trunc rounds the negative exponent up
    // and the unit comes out ten times too large, which the next step corrects: for 0.05 first
    // 0.1, then 0.01.
    double unit = std::pow(10, std::trunc(std::log10(span) + 1)) / 10;
    if (span <= smallSpan)
        unit /= 10;
    const Steps &step =
        *std::ranges::find_if(steps, [&](const Steps &each) { return span / unit <= each.upTo + rounding; });
    GraphAxis axis{.title = title, .min = min, .max = max};
    axis.div = step.factor * unit;
    axis.minorDiv = step.minorDiv;
    // Nudged up, so that a 0.1 which came out a trace lower doesn't get a second decimal.
    axis.decimals = decimalsFor(axis.div * (1 + rounding));
    if (max >= 0)
        axis.max = (std::floor(max / axis.div + rounding) + 1) * axis.div;
    return axis;
}

// Each tick is multiplied out, not added up, so errors don't grow along the axis. At most 1001
// come back, the ends of a thousand steps.
std::vector<double> multiples(double div, double min, double max)
{
    constexpr double nearly = 1e-4; // limits may come from 32-bit fields
    std::vector<double> values;
    const double first = std::ceil(min / div - nearly), last = std::floor(max / div + nearly);
    for (double k = first; k <= last && values.size() <= mostTicks; ++k)
        values.push_back(k * div);
    return values;
}

} // namespace

GraphAxis scaledX(const QString &title, double min, double max)
{
    return scaled(title, min, max, stepsOfX);
}

GraphAxis scaledY(const QString &title, double min, double max)
{
    return scaled(title, min, max, stepsOfY);
}

GraphAxis fixedAxis(const QString &title, double min, double max, double div, const QString &mask)
{
    // Supplies the axis for a missing span, and the division that stays when the wanted one makes
    // too many steps.
    GraphAxis axis = scaledY(title, min, max);
    const double span = max - min;
    if (!(span > 0) || !std::isfinite(span))
        return axis;
    axis.min = min;
    axis.max = max;
    axis.minorDiv = 1;
    axis.mask = mask;
    if (span / div <= mostTicks)
        axis.div = div;
    return axis;
}

QString GraphAxis::label(double value) const
{
    const double shown = std::abs(value) < div * rounding ? 0 : value; // never "-0.0"
    return mask.isEmpty() ? platform::shownNumber(shown, std::clamp(decimals, 0, 9))
                          : platform::shownNumber(mask, shown);
}

std::vector<double> GraphAxis::majorTicks() const
{
    return multiples(div, min, max);
}

std::vector<double> GraphAxis::minorTicks() const
{
    return minorDiv > 1 ? multiples(div / minorDiv, min, max) : std::vector<double>();
}

GraphAxis withCells(GraphAxis axis, const AxisCells &cells)
{
    const auto typed = [](const QString &cell) { return widgets::typedNumber(cell.trimmed()); };
    const auto wholeNumber = [&](const QString &cell) -> std::optional<int> {
        const std::optional<double> number = typed(cell);
        return number && *number == std::floor(*number) ? platform::roundTo<int>(*number) : std::nullopt;
    };
    // A limit typed alone is compared with the automatic other one; unless they rise, both are
    // dropped.
    const double min = typed(cells.minimum).value_or(axis.min), max = typed(cells.maximum).value_or(axis.max);
    if (min < max) {
        axis.min = min;
        axis.max = max;
    }
    const double span = axis.max - axis.min;
    if (const std::optional<double> div = typed(cells.majorDiv); div && *div > 0 && span / *div <= mostTicks)
        axis.div = *div;
    // With 0.4 from an axis up to 1.6, a typed maximum of 800 would make 2000 steps; the new
    // division is 150.
    if (span / axis.div > mostTicks) // the limits were typed, and the division was made for others
        axis.div = scaledX({}, axis.min, axis.max).div;
    axis.decimals = std::max(axis.decimals, decimalsFor(axis.div));
    // Checked after the division is settled, because the small steps are counted over the whole
    // axis.
    if (const std::optional<int> minorDiv = wholeNumber(cells.minorDiv);
        minorDiv && *minorDiv > 0 && span / axis.div * *minorDiv <= mostTicks)
        axis.minorDiv = *minorDiv;
    if (const std::optional<int> decimals = wholeNumber(cells.decimals); decimals && *decimals >= 0)
        axis.decimals = *decimals;
    return axis;
}

} // namespace datamgmt
