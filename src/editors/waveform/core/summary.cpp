/*
 * Gathers the figures shown about a waveform in one pass over its levels and pairs each with its
 * caption, in the order of display. Charge and discharge have extremes of their own, and whatever
 * isn't a charge goes to discharge. `loaded` is the number of records read before compression and
 * serves only for the comparison with the levels that are left.
 */
#include "editors/waveform/core/summary.h"

#include "platform/texts/numbers.h"

#include <QStringList>

#include <limits>

namespace waveform {
namespace {

constexpr double hour = 3600, day = 24 * hour;

struct Extremes {
    float max = 0;
    // The start value also means that nothing above zero was added, which lowest() shows as 0.
    float min = std::numeric_limits<float>::max(); // above 0

    void add(float value)
    {
        constexpr float zero = 1e-8F;
        max = std::max(max, value);
        if (value > zero)
            min = std::min(min, value);
    }
    float lowest() const { return min == std::numeric_limits<float>::max() ? 0 : min; }
};

QString shownValue(float value)
{
    return platform::localized(FormatValue(value));
}

QString compressionText(std::size_t processed, std::size_t loaded)
{
    if (loaded == 0)
        return "-";
    // The share that was saved: 250 levels from 1000 records give 75 percent. More levels than
    // records would make it negative.
    return platform::shownNumber((1 - double(processed) / double(loaded)) * 100, 1) + u'%';
}

} // namespace

std::array<SummaryField, 12> summaryOf(const Levels &levels, std::size_t loaded)
{
    Extremes charge, discharge;
    double shortest = levels.empty() ? 0 : levels.front().Duration, longest = 0, total = 0;
    int directions = 0;
    std::array<bool, 1 + 4> used{};
    // Differs from C, D and 0, so the first level counts as a new direction. C, C, D, C gives 3:
    // the runs of one type are counted, not pairs.
    char type = -1;
    for (const TQWFStep &level : levels) {
        (level.LevelType == 'C' ? charge : discharge).add(level.ModeValue);
        shortest = std::min(shortest, level.Duration);
        longest = std::max(longest, level.Duration);
        total += level.Duration;
        directions += level.LevelType != type;
        type = level.LevelType;
        // A range not chosen is 9 and would be written past the end of the array.
        if (level.Range < used.size())
            used[level.Range] = true;
    }
    QStringList ranges;
    for (std::size_t range = 0; range < used.size(); ++range) {
        if (used[range])
            ranges << (range == Range::Auto ? QString(u'A') : QString::number(range));
    }
    return {{{"Read records", QString::number(loaded)},
             {"Generated records", QString::number(levels.size())},
             {"Max charge", shownValue(charge.max)},
             {"Max discharge", shownValue(discharge.max)},
             {"Min charge (>0)", shownValue(charge.lowest())},
             {"Min discharge (>0)", shownValue(discharge.lowest())},
             {"Shortest step", shownValue(float(shortest))},
             {"Longest step", shownValue(float(longest))},
             {"Compression", compressionText(levels.size(), loaded)},
             {"Num of C/D cycles", QString::number(directions)},
             {"Ranges in use", ranges.join(", ")},
             {"Total Duration", FormatDuration(total)}}};
}

QString FormatDuration(double seconds)
{
    constexpr double shown = 1e7; // seconds have seven decimals
    // Rounded before it is divided up, so that 59.99999999 becomes a full minute and not 60
    // seconds beside 0 minutes.
    seconds = std::round(seconds * shown) / shown;
    // 93784.5 seconds leave 7384.5 after one day, 184.5 after two hours and 4.5 after three
    // minutes, shown as 1d 2:3:4.5 with a decimal point. The parts aren't padded with zeros.
    const double days = std::floor(seconds / day);
    seconds -= days * day;
    const double hours = std::floor(seconds / hour);
    seconds -= hours * hour;
    const double minutes = std::floor(seconds / 60);
    // The subtractions leave tiny errors in the last digits, which formatGeneral might show.
    seconds = std::round((seconds - minutes * 60) * shown) / shown;
    return QString("%1d %2:%3:%4")
        .arg(days, 0, 'f', 0)
        .arg(hours)
        .arg(minutes)
        .arg(platform::localized(platform::formatGeneral(seconds)));
}

} // namespace waveform
