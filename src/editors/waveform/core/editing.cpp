/*
 * Turns the texts entered by the user into changes of a block of levels, or into a message saying
 * why not. selectLevels() and selectLevelsForMode() turn typed level numbers into a LevelBlock,
 * checkWholeRows() tests a block against merged rows, and the functions behind them write the
 * fields. A block counts from 0 and excludes its end, while the user counts from 1. The writing
 * functions rely on a block that lies within the levels and do not check it again.
 */
#include "editors/waveform/core/editing.h"

#include "platform/texts/numbers.h"

#include <span>

namespace waveform {
namespace {

constexpr int mostLevels = 10'000'000;
constexpr char beyondLast[] = "\"%1\" value cannot exceed the total number of levels.";

std::span<TQWFStep> in(Levels &levels, LevelBlock block)
{
    return std::span(levels).subspan(block.begin, block.end - block.begin);
}

Result<void> changeEach(Levels &levels, LevelBlock block, const auto &change)
{
    std::ranges::for_each(in(levels, block), change);
    return {};
}

// A `letter` of 0 would match the levels without that setting, so the callers rule it out first.
bool anyHas(Levels &levels, LevelBlock block, char TQWFStep::*field, char letter)
{
    return std::ranges::any_of(in(levels, block),
                               [&](const TQWFStep &level) { return level.*field == letter; });
}

std::optional<double> incrementIn(const QString &text)
{
    // Blank means no increment, whereas text that is no number gives nothing and lets the caller
    // refuse.
    return text.trimmed().isEmpty() ? 0 : numberIn(text);
}

bool isFloat(double value)
{
    // A double beyond the range of float becomes infinite in the conversion.
    return std::isfinite(float(value));
}

Result<void> reportEveryFewLevels(std::span<TQWFStep> levels, const QString &interval, const auto &report)
{
    const std::optional<int> step = platform::parseInt(interval);
    if (!step || *step < 1)
        return failure("Report interval must be an integer value of levels.");
    // Counts from the start of the block: an interval of 3 over seven levels reports on the first,
    // fourth and seventh. The levels between keep the report they had.
    for (std::size_t index = 0; index < levels.size(); index += std::size_t(*step))
        report(levels[index]);
    return {};
}

Result<void> reportEveryFewSeconds(std::span<TQWFStep> levels, double total, const QString &interval,
                                   const auto &report)
{
    const std::optional<double> seconds = numberIn(interval);
    if (!seconds || *seconds <= 0)
        return failure("Report time interval must be a positive number of seconds.");
    constexpr double rounding = 1e-9; // ten levels of 0.1 s last a second
    if (*seconds > total + rounding)
        return failure("Report time interval cannot exceed total time of the waveform.");

    // As many decimals as were typed.
    constexpr qsizetype mostDecimals = 9;
    const qsizetype point = std::max(interval.lastIndexOf(u'.'), interval.lastIndexOf(u','));
    // For "0.8" the scale is 10. Eight durations of 0.1 s add up to slightly less than 0.8, and
    // rounding to tenths makes the report fall on that level and not on the next.
    const double scale = std::pow(10, std::min(interval.size() - (point + 1), mostDecimals));
    double sinceLast = *seconds; // the first level has a report
    for (std::size_t index = 0; index < levels.size(); ++index) {
        // The time runs from the end of the last reported level to the end of this one. With
        // levels of 0.1 s and an interval of 0.3, the levels 1, 4 and 7 of the block get a report.
        if (index > 0)
            sinceLast += levels[index].Duration;
        if (std::round(sinceLast * scale) / scale >= *seconds) {
            report(levels[index]);
            sinceLast = 0;
        }
    }
    return {};
}

} // namespace

Result<LevelBlock> selectLevels(const SelectionTexts &texts, std::size_t count)
{
    const QString name = texts.singleLevel ? "Level:" : "From:";
    const std::optional<int> from = platform::parseInt(texts.from);
    if (!from)
        return failure(u'"' + name + " \" entered is not an integer value. Please re-enter and try again.");
    if (*from <= 0)
        return failure(u'"' + name + " \" must be a positive integer. Please re-enter and try again.");
    std::optional<int> to = from;
    if (!texts.singleLevel) {
        if (texts.to.trimmed().isEmpty())
            return failure("Please enter \"To\" value.");
        to = platform::parseInt(texts.to);
        if (!to)
            return failure("\"To\" value entered must be an integer value. Please re-enter and try again.");
        if (*to < *from)
            return failure("\"To\" value must be greater than \"From\" value.");
    }
    // As `to` is not below `from`, this bounds both.
    if (std::size_t(*to) > count)
        return failure(QString(beyondLast).arg(texts.singleLevel ? "Level" : "To"));
    // The levels 2 to 5 become {1, 5}.
    return LevelBlock{std::size_t(*from) - 1, std::size_t(*to)};
}

Result<LevelBlock> selectLevelsForMode(const SelectionTexts &texts, std::size_t count)
{
    const auto refuse = [](const char *name) {
        return failure(QString(name) + " must be a positive integer. Please re-enter and try again.");
    };
    // Text that is no integer counts as 0 here and gets the same message as a number that is not
    // positive.
    const int from = platform::parseInt(texts.from).value_or(0);
    if (from <= 0)
        return refuse(texts.singleLevel ? "Level:" : "\"From:\"");
    const int to = texts.singleLevel ? from : platform::parseInt(texts.to).value_or(0);
    if (to <= 0)
        return refuse("\"To:\"");
    // A reversed range is no error here and gives LevelBlock{}, while selectLevels() refuses it.
    if (to < from)
        return LevelBlock{};
    if (std::size_t(to) > count)
        return failure(QString(beyondLast).arg(texts.singleLevel ? "Level" : "To"));
    return LevelBlock{std::size_t(from) - 1, std::size_t(to)};
}

Result<void> checkWholeRows(LevelBlock block, const ProcessedLevels &shown, std::size_t count)
{
    const std::vector<int> &firsts = shown.numbers;
    // Both edges must fall between rows. `behind` is the number of the first level after the edge
    // and has to begin a row, unless the edge is the end of the waveform. With rows beginning at 1
    // and 4 and five levels in all, a change of 2 to 3 is refused with "1 to 3" and one of 1 to 4
    // with "4 to 5", while 4 to 5 passes.
    for (const std::size_t edge : {block.begin, block.end}) {
        const int behind = int(edge) + 1;
        const auto next = std::ranges::lower_bound(firsts, behind);
        if (firsts.empty() || edge == count || (next != firsts.end() && *next == behind))
            continue;
        // std::prev() has an element to go to: the numbers begin with 1, and an edge in front of
        // level 1 has already passed the test above.
        return failure(QString("The levels %1 to %2 are merged into one row. Enter these numbers to change "
                               "each of them, or choose \"No compression\" to change only some.")
                           .arg(*std::prev(next))
                           .arg(next == firsts.end() ? int(count) : *next - 1));
    }
    return {};
}

Result<void> applyNumber(Levels &levels, const QString &number)
{
    const std::optional<int> count = platform::parseInt(number);
    if (!count)
        return failure("Level Number Input Invalid, Please Re-Submit");
    if (*count <= 0)
        return failure("Number of Levels Must Be Greater Than Zero");
    // Refused before resize(), which would otherwise allocate for whatever number was typed.
    if (*count > mostLevels)
        return failure(QString("A waveform has at most %1 levels.").arg(mostLevels));
    // The levels that remain keep their settings, and a smaller count drops the last ones.
    levels.resize(std::size_t(*count), TQWFStep{.Range = Range::NotChosen});
    levels.shrink_to_fit(); // ten million levels take 400 MB
    return {};
}

Result<void> applyMode(Levels &levels, LevelBlock block, const ModeEdit &edit)
{
    const std::optional<double> increment = incrementIn(edit.increment);
    if (!increment)
        return failure("Increment value is invalid. Please enter a number or leave it blank for zero.");
    if (!edit.mode)
        return failure("Choose a mode first.");
    if (anyHas(levels, block, &TQWFStep::Limit, edit.mode))
        return failure("Mode and Limit Cannot Be The Same.\r\nUse the Clear Limit Button and Re-try");
    const std::optional<double> value = numberIn(edit.value);
    // The values change evenly, so testing the far end, one step past the last level, finds a
    // series that runs out of the range of float: 1 with an increment of 0.5 over three levels
    // tests 2.5.
    if (!value || !isFloat(*value + *increment * double(block.end - block.begin)))
        return failure("Mode Value Input is Invalid, Re-enter and Try Again");
    for (int steps = 0; TQWFStep & level : in(levels, block)) {
        // Calculated from the start value each time, so that rounding errors do not add up from
        // level to level.
        const double next = *value + steps++ * *increment;
        // Without `limits`, or for a mode other than current, nothing is compared. A refusal comes
        // after the earlier levels of the block have been written.
        if (edit.limits && edit.mode == 'I' && !edit.limits->CheckNGRangeCurrent(level, float(next)))
            return failure("The current input exceeds the max for the range.\r\nEither re-enter the value or "
                           "uncheck the save channel spec checkbox on the compression tab.");
        level.Mode = edit.mode;
        level.ModeValue = float(next);
    }
    return {};
}

Result<void> applyLimit(Levels &levels, LevelBlock block, char limit, const QString &value)
{
    if (!limit)
        return failure("Choose first what is to be limited.");
    if (anyHas(levels, block, &TQWFStep::Mode, limit))
        return failure("Mode and Limit Cannot Be The Same.\r\nUse the Clear Mode Button and Re-try");
    const std::optional<double> number = numberIn(value);
    if (!number)
        return failure("Limit Value is Invalid, Please Try Again");
    for (TQWFStep &level : in(levels, block)) {
        level.Limit = limit;
        level.LimitValue = float(*number);
    }
    return {};
}

Result<void> applyDuration(Levels &levels, LevelBlock block, const QString &value, const QString &increment)
{
    const std::optional<double> first = numberIn(value);
    if (!first)
        return failure("Duration Input is Invalid, Please Re-enter and Try Again");
    const std::optional<double> step = incrementIn(increment);
    if (!step)
        return failure("Duration Increment Input is Invalid, Please Re-enter and Try Again");
    for (int steps = 0; TQWFStep & level : in(levels, block))
        level.Duration = *first + steps++ * *step;
    // Over all levels, as a new duration also shifts those behind the block. applyReport() takes
    // the total from these times.
    CalcTimes(levels);
    return {};
}

Result<void> applyEnd(Levels &levels, LevelBlock block, char type, char oper, const QString &value)
{
    if (!type)
        return failure("Choose an end type first.");
    if (!oper)
        return failure("Choose an operator first.");
    const std::optional<double> number = numberIn(value);
    if (!number)
        return failure("End Value is Invalid. Please Re-enter and Try Again");
    for (TQWFStep &level : in(levels, block)) {
        level.EndType = type;
        level.Oper = oper;
        level.EndValue = float(*number);
    }
    return {};
}

Result<void> applyReport(Levels &levels, LevelBlock block, const ReportEdit &edit)
{
    if (!edit.report)
        return failure("Choose a report type first.");
    std::optional<double> value = 0;
    // For these two letters the value text is not read and 0 is stored.
    if (edit.report != 'X' && edit.report != 'N')
        value = numberIn(edit.value);
    if (!value)
        return failure("Report Value is non-numeric. Please re-enter and try again.");
    const auto report = [&](TQWFStep &level) {
        level.Report = edit.report;
        level.ReportValue = float(*value);
    };
    if (!edit.everySeconds)
        return reportEveryFewLevels(in(levels, block), edit.interval, report);
    // The total is that of the whole waveform, although the interval is counted within the block.
    const double total = levels.empty() ? 0 : levels.back().Time + levels.back().Duration;
    // Trimmed because the characters behind the decimal sign set the precision, and a trailing
    // space would count as one more decimal.
    return reportEveryFewSeconds(in(levels, block), total, edit.interval.trimmed(), report);
}

Result<void> applyType(Levels &levels, LevelBlock block, char type)
{
    if (!type)
        return failure("Choose \"Charge\" or \"Discharge\" first.");
    return changeEach(levels, block, [&](TQWFStep &level) { level.LevelType = type; });
}

Result<void> clearMode(Levels &levels, LevelBlock block)
{
    return changeEach(levels, block, [](TQWFStep &level) {
        level.Mode = 0;
        level.ModeValue = 0;
    });
}

Result<void> clearLimit(Levels &levels, LevelBlock block)
{
    return changeEach(levels, block, [](TQWFStep &level) {
        level.Limit = 0;
        level.LimitValue = 0;
    });
}

Result<void> clearEnd(Levels &levels, LevelBlock block)
{
    return changeEach(levels, block, [](TQWFStep &level) {
        level.EndType = level.Oper = 0;
        level.EndValue = 0;
    });
}

Result<void> clearReport(Levels &levels, LevelBlock block)
{
    return changeEach(levels, block, [](TQWFStep &level) {
        level.Report = 0;
        level.ReportValue = 0;
    });
}

Result<void> setRange(Levels &levels, LevelBlock block, quint8 range)
{
    return changeEach(levels, block, [&](TQWFStep &level) { level.Range = range; });
}

Result<void> selectRanges(Levels &levels, LevelBlock block, const TChanSpec &spec)
{
    for (TQWFStep &level : in(levels, block)) {
        // Tested level by level, so those in front of an incomplete one already have their new
        // range when this returns.
        if (!level.LevelType || !level.Mode)
            return failure("Direction(Charge or Discharge), Mode and Mode Value must all be specified for "
                           "Autoselect.\r\nDouble check these and retry");
        level.Range =
            level.Mode == 'I' ? quint8(spec.rangeFor(level.LevelType, level.ModeValue)) : quint8(Range::Auto);
    }
    return {};
}

} // namespace waveform
