/*
 * Picks from a waveform file the few levels that decide whether a channel can play it. add sorts
 * each level under a kind made of its letters and special cases, and keeps the levels with the
 * lowest and highest amount in each column. findRefused then compiles just these, so all levels
 * must have been added before.
 */
#include "engine/start/waveform/outermostlevels.h"

#include "engine/start/waveform/waveformdata.h"

namespace engine::start {
namespace {

using formats::letterOf;
using formats::LevelLine;

int positionOf(int number)
{
    // Counts from 1 on both sides: level ringSize has position ringSize, and the next one is back
    // at 1.
    return (number - 1) % ringSize + 1;
}

// A set point of 0 may be allowed where the next higher ones are not, and the levels at the borders of a half
// are always recorded.
char specialCaseOf(int number, const OutermostLevels::Numbers &numbers)
{
    // One bit for each case: a value of 0 gives 1, a limit of 0 gives 2, a border 4. A value of 0
    // at a border gives 5.
    return char((numbers[0] == 0) | (numbers[1] == 0) << 1 | bordersHalf(positionOf(number)) << 2);
}

// The range of a power level may follow the channel's voltage, which will be another when the level is
// played.
Refusable<void> compileAtAnyVoltage(CompileTarget target, const LevelLine &line, int position)
{
    constexpr int highest = std::numeric_limits<records::u16>::max(), tries = 15;
    const auto compile = [&] {
        return compileLevel(target, line, {.position = position}, 0).map([](const CompiledStep &) {});
    };
    const Refusable<void> now = compile();
    Refusable<void> result = now;
    for (int part = 0; !result && part <= tries; ++part) {
        // Steps of 4369 reach from 0 to exactly 65535. One voltage that works is enough; if none
        // does, the refusal at the present voltage is returned.
        target.presentVoltage = records::u16(highest / tries * part);
        result = compile();
    }
    return result ? result : now;
}

} // namespace

void OutermostLevels::add(int number, std::string_view text, const LevelLine &line, const Numbers &numbers)
{
    const Kind kind = {letterOf(line.Type),
                       letterOf(line.Mode),
                       letterOf(line.Limit),
                       letterOf(line.End),
                       letterOf(line.Report),
                       line.Range.front(),
                       line.Oper.find('<') != line.Oper.npos ? '<' : '>',
                       specialCaseOf(number, numbers)};
    const auto [entry, isNew] = m_bounds.try_emplace(kind);
    for (std::size_t column = 0; column < numbers.size(); ++column) {
        auto &[lowest, highest] = entry->second[column];
        const double amount = numbers[column];
        // Strict comparisons keep the level added first among equal amounts.
        if (isNew || amount < lowest.amount)
            lowest = {amount, number, text};
        if (isNew || amount > highest.amount)
            highest = {amount, number, text};
    }
}

std::optional<OutermostLevels::Refused> OutermostLevels::findRefused(const CompileTarget &target) const
{
    // Keyed by number, so a level that is outermost in several columns is compiled once, and the
    // lowest refused number is the one returned.
    std::map<int, std::string_view> levels;
    for (const auto &[kind, columns] : m_bounds) {
        for (const Bounds &bounds : columns) {
            levels[bounds.lowest.number] = bounds.lowest.text;
            levels[bounds.highest.number] = bounds.highest.text;
        }
    }
    for (const auto &[number, text] : levels) {
        const Refusable<void> compiled =
            compileAtAnyVoltage(target, formats::splitLevelLine(text), positionOf(number));
        if (!compiled)
            return Refused{number, compiled.error()};
    }
    return std::nullopt;
}

} // namespace engine::start
