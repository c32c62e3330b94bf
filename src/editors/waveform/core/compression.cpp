/*
 * Joins runs of neighbouring levels into one level each. Compress() walks the loaded levels, lets
 * CanMerge() decide whether the next one joins the run, adds up the durations and, for close
 * values, has valueOf() choose the common set-point. A candidate is compared with the first level
 * of the run and not with the last one joined, so a slow drift cannot stretch a run beyond the
 * tolerance.
 */
#include "editors/waveform/core/compression.h"

#include <numeric>
#include <span>

namespace waveform {
namespace {

bool haveSameSettings(const TQWFStep &a, const TQWFStep &b)
{
    // ModeValue is left to CanMerge(), and Duration and Time do not matter for joining.
    const auto settings = [](const TQWFStep &level) {
        return std::tie(level.LevelType, level.Mode, level.Limit, level.LimitValue, level.EndType, level.Oper,
                        level.EndValue, level.Report, level.ReportValue, level.Range);
    };
    return settings(a) == settings(b);
}

// By which the deviation is measured. A power's is the current's times the voltage of its direction.
float fullScaleFor(const TQWFStep &first, float higher, const TChanSpec &spec)
{
    // A scale of 0 makes the tolerance 0, so that values which differ do not merge.
    if (first.Range > Range::Full)
        return 0;
    const float volts = first.Mode != 'P' ? 1 : first.LevelType == 'C' ? spec.Vmax : spec.Vmin;
    int range = first.Range;
    if (range == Range::Auto && first.Limit) {
        range = 1;
    } else if (range == Range::Auto) {
        range = 1;
        // Charging at 5 V with defaultSpec, a power of 0.5 W passes ranges 1 and 2 (0.00075 and
        // 0.025 W) and stops at range 3, whose scale is 0.75 W.
        const auto holds = [&] {
            const float amperes = spec.fullScale(first.LevelType, range);
            return amperes > 0 && amperes * volts >= higher;
        };
        while (range < Range::Full && !holds())
            ++range;
    }
    return spec.fullScale(first.LevelType, range) * volts;
}

float MedianValue(std::span<const TQWFStep> run)
{
    std::vector<float> values;
    values.reserve(run.size());
    for (const TQWFStep &level : run)
        values.push_back(level.ModeValue);
    // After nth_element nothing before `middle` is larger than it, so for an even count the other
    // middle value is the largest in front: 4, 1, 3, 2 gives 3 and 2, hence 2.5.
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    if (values.size() % 2 == 1)
        return *middle;
    return (*middle + *std::max_element(values.begin(), middle)) / 2;
}

// In double precision: the sum of a long run would lose its last digits, and then whole amperes.
float AverageValue(std::span<const TQWFStep> run)
{
    const auto add = [](double sum, const TQWFStep &level) { return sum + double(level.ModeValue); };
    return float(std::accumulate(run.begin(), run.end(), 0.0, add) / double(run.size()));
}

float WeightedAverageValue(std::span<const TQWFStep> run)
{
    double sum = 0, duration = 0;
    for (const TQWFStep &level : run) {
        sum += double(level.ModeValue) * level.Duration;
        duration += level.Duration;
    }
    // Without any duration there are no weights, and the plain average steps in.
    return duration > 0 ? float(sum / duration) : AverageValue(run);
}

float valueOf(std::span<const TQWFStep> run, ValueRule rule)
{
    switch (rule) {
    case ValueRule::Median:
        return MedianValue(run);
    case ValueRule::Average:
        return AverageValue(run);
    case ValueRule::WeightedAverage:
        return WeightedAverageValue(run);
    case ValueRule::First:
        break;
    }
    return run.front().ModeValue;
}

} // namespace

bool CanMerge(const TQWFStep &first, const TQWFStep &level, Merging merging, const TChanSpec &spec)
{
    if (merging == Merging::None || !haveSameSettings(first, level))
        return false;
    if (first.ModeValue == level.ModeValue)
        return true;
    if (merging == Merging::Identical || (first.Mode != 'I' && first.Mode != 'P'))
        return false;
    const float tolerance =
        spec.MaxDev / 100 * fullScaleFor(first, std::max(first.ModeValue, level.ModeValue), spec);
    // With 0.03 % of a 5 A range the tolerance is 0.0015 A. The absolute value covers a negative
    // Vmin, which makes the scale of a discharge power negative.
    return std::abs(first.ModeValue - level.ModeValue) <= std::abs(tolerance);
}

ProcessedLevels Compress(const Levels &loaded, const TChanSpec &spec, Merging merging, ValueRule rule,
                         ProcessedLevels former)
{
    const bool isOfFarMore = former.levels.capacity() / 2 > loaded.size(); // as behind a long waveform
    ProcessedLevels processed = isOfFarMore ? ProcessedLevels() : std::move(former);
    // Empty numbers tell numberOf() that rows and levels coincide, so the former ones must go
    // before the early return.
    processed.numbers.clear();
    if (loaded.size() < 2 || merging == Merging::None) {
        processed.levels = loaded;
        return processed;
    }
    processed.levels.clear();
    processed.levels.reserve(loaded.size());
    processed.numbers.reserve(loaded.size());
    for (std::size_t begin = 0, end = 0; begin < loaded.size(); begin = end) {
        TQWFStep merged = loaded[begin];
        for (end = begin + 1; end < loaded.size() && CanMerge(loaded[begin], loaded[end], merging, spec);
             ++end)
            merged.Duration += loaded[end].Duration;
        if (merging == Merging::Close && end - begin > 1)
            merged.ModeValue = valueOf(std::span(loaded).subspan(begin, end - begin), rule);
        processed.levels.push_back(merged);
        // Runs of the levels 1 to 3 and 4 to 5 give the numbers 1 and 4.
        processed.numbers.push_back(int(begin) + 1);
    }
    CalcTimes(processed.levels);
    return processed;
}

} // namespace waveform
