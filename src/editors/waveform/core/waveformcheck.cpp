#include "editors/waveform/core/waveformcheck.h"

#include "platform/texts/numbers.h"

namespace waveform {
namespace {

// Differences of decimal times fall short by less.
constexpr double rounding = 1e-9;
constexpr int mostFailures = 3;

double shortestLevel(bool isVeruZuv)
{
    return isVeruZuv ? 0.001 : 0.05;
}

} // namespace

CheckOutcome CheckWaveform(const ProcessedLevels &processed, bool isVeruZuv)
{
    constexpr double firstTypeSeconds = 1;
    CheckOutcome outcome;
    int failures = 0;
    const auto fail = [&](std::size_t index, const QString &sentence) {
        outcome.passed = false;
        if (++failures < mostFailures)
            outcome.messages
                << QString("Level number:  %1\r\n%2").arg(processed.numberOf(index)).arg(sentence);
    };
    const double shortest = shortestLevel(isVeruZuv);
    const Levels &levels = processed.levels;
    double ofFirstType = 0; // as the tester reads it from the file
    bool typeHasChanged = false;
    for (std::size_t index = 0; index < levels.size() && failures < mostFailures; ++index) {
        const TQWFStep &level = levels[index];
        if (index > 0 && !typeHasChanged && level.LevelType != levels[index - 1].LevelType) {
            typeHasChanged = true;
            if (ofFirstType < firstTypeSeconds - rounding)
                fail(index - 1, "Initial Type direction must last at least 1 second.");
        }
        if (!typeHasChanged && ofFirstType < firstTypeSeconds)
            ofFirstType += numberIn(valueText(float(level.Duration))).value_or(0);
        if (level.Duration < shortest - rounding)
            fail(index, QString("Step duration must be at least %1 seconds.")
                            .arg(platform::shownNumber(shortest, 3)));
    }
    return outcome;
}

std::optional<std::size_t> findTooHighCurrent(const Levels &levels, const TChanSpec &spec)
{
    const auto found =
        std::ranges::find_if(levels, [&](const TQWFStep &level) { return spec.isExceededBy(level); });
    return found == levels.end() ? std::nullopt : std::optional(std::size_t(found - levels.begin()));
}

} // namespace waveform
