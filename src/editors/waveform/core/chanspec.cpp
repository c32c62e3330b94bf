/*
 * Finds the current range that fits a level, and converts the specification between numbers and
 * the texts of the grid. rangeFor() and isExceededBy() build on lacks() and fullScale(), which
 * take ranges from 1 but index arrays from 0. The grid methods share the layout of `cells`, where
 * row 0 holds the voltages and row 1 range 4, and where an empty first cell means that nothing is
 * shown.
 */
#include "editors/waveform/core/chanspec.h"

#include "platform/texts/numbers.h"

namespace waveform {
namespace {

constexpr float setAside = 1e-8F; // of range 4: what a range that a board lacks stays below

} // namespace

bool TChanSpec::lacks(int range) const
{
    const float charge = ChgI[range - 1];
    // Two zeros mean that nothing is specified, which does not count as lacking. With 5 A in range
    // 4, a specified range lacks if its charge value is at most 0.00000005 A.
    const bool isInForce = charge > 0 || DisI[range - 1] > 0;
    return isInForce && charge <= setAside * ChgI[Range::Full - 1];
}

float TChanSpec::fullScale(char levelType, int range) const
{
    return levelType == 'C' || lacks(range) ? ChgI[range - 1] : DisI[range - 1];
}

int TChanSpec::rangeFor(char levelType, float current) const
{
    // By defaultSpec 0.1 A gives range 3 and 0.2 A range 4. A current above all scales also ends
    // at range 4.
    for (int range = 1; range < Range::Full; ++range) {
        const float highest = fullScale(levelType, range);
        if (!lacks(range) && highest > 0 && highest >= current)
            return range;
    }
    return Range::Full;
}

bool TChanSpec::isExceededBy(const TQWFStep &level) const
{
    if (level.Mode != 'I' || level.Range > Range::Full)
        return false;
    // Auto is no index into the scales, so it is compared with range 4 before the general case.
    if (level.Range == Range::Auto)
        return level.ModeValue > fullScale(level.LevelType, Range::Full);
    const float highest = fullScale(level.LevelType, level.Range);
    return lacks(level.Range) || (highest != 0 && level.ModeValue > highest);
}

void SpecTexts::ShowChanSpec(const TChanSpec &spec)
{
    const auto shown = [](float value) { return platform::localized(FormatValue(value)); };
    cells[0] = {shown(spec.Vmax), shown(spec.Vmin)};
    for (int range = 1; range <= Range::Full; ++range)
        cells[1 + Range::Full - range] = {shown(spec.ChgI[range - 1]), shown(spec.DisI[range - 1])};
}

Result<void> SpecTexts::CheckSpecGrid(TChanSpec &spec) const
{
    if (cells[0][Charge].isEmpty())
        return {};
    bool allNumbers = true;
    const auto take = [&](const QString &text, float &value) {
        const std::optional<double> number = numberIn(text);
        allNumbers = allNumbers && number;
        // From the first text that is no number nothing more is stored; the values before it are
        // already in `spec`.
        if (allNumbers)
            value = float(*number);
    };
    take(cells[0][Charge], spec.Vmax);
    take(cells[0][Discharge], spec.Vmin);
    for (const auto &[column, side] : {std::pair(Charge, &spec.ChgI), {Discharge, &spec.DisI}}) {
        for (int range = Range::Full; range >= 1; --range)
            take(rangeCell(range, column), (*side)[range - 1]);
    }
    if (!allNumbers)
        return failure("Invalid entry: All fields in grid must contain a numeric value.");

    const std::optional<double> percent = numberIn(deviation.section(u'%', 0, 0));
    if (!percent)
        return failure("Invalid entry: Deviation must be numeric.");
    if (*percent < 0 || *percent > 100)
        return failure("Invalid entry: Deviation must be 0-100.");
    spec.MaxDev = float(*percent);
    return {};
}

bool SpecTexts::CheckNGRangeCurrent(const TQWFStep &level, float current) const
{
    if (cells[0][Charge].isEmpty())
        return true;
    const int range = level.Range == Range::Auto ? int(Range::Full) : std::min<int>(level.Range, Range::Full);
    const QString &highest = rangeCell(range, level.LevelType == 'D' ? Discharge : Charge);
    // A cell that is no number counts as 0 and so refuses a positive current.
    return float(numberIn(highest).value_or(0)) >= current;
}

} // namespace waveform
