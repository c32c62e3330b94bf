/*
 * Keeps the fields of an edited pulse in step with each other. choose, restoreChoice and
 * typeBoardSpeed set the board speed and decide between the two-level and the high-speed form;
 * shownLevels then tells how many rows count, and the period, the profile and the checks build on
 * that. Times stay texts in the chosen unit; timeMs turns them into milliseconds, and comparisons
 * use whole microseconds. choose overwrites levels and modes, so a stored pulse goes through
 * restoreChoice when its own speed is known.
 */
#include "procedure_editor/pulses/pulsetable.h"

#include "platform/texts/numbers.h"
#include "procedure_editor/core/steps/levelrules.h"
#include "procedure_editor/core/values/numbertexts.h"

namespace editor {
namespace {

// A speed below this makes a pulse high-speed; exactly 4 ms does not.
constexpr double slowestHighSpeedMs = 4;

double msPer(TimeUnit unit)
{
    return unit == TimeUnit::Seconds ? 1000 : unit == TimeUnit::Microseconds ? 0.001 : 1;
}

// Whole numbers make the remainders below exact: 0.55 ms becomes 550. A value that cannot be
// rounded into the range counts as 0.
qint64 microseconds(double ms)
{
    return platform::roundTo<qint32>(ms * 1000).value_or(0);
}

bool isUnset(const QString &time)
{
    return time.isEmpty() || time == u"0";
}

// A board's own tick counts only if its active channels match the choice. A tick of 100 with 8
// channels gives 100 * 8 / 1000 = 0.8 ms; otherwise the choice's speed holds.
double speedOfChoice(const PulseTable &table)
{
    const BoardSpeedChoice &choice = table.choice();
    // The cast turns a negative index into a huge one, so this single test covers both ends.
    if (size_t(table.boardIndex) >= table.boards.size())
        return choice.speedMs;
    const records::BrdTypeStruct &board = table.boards[size_t(table.boardIndex)];
    const double own = table.BrdSpdChanged && table.storedSpeed > 0
                           ? table.storedSpeed
                           : board.minorTic * choice.channels / 1000.0;
    return board.activeChan + 1 == choice.channels && own > 0 ? own : choice.speedMs;
}

} // namespace

void PulseTable::choose(int index)
{
    constexpr double gsmHighMs = 0.55;
    // Must be set first, since speedOfChoice and choice() read it.
    choiceIndex = std::clamp(index, 0, int(choices.size()) - 1);
    BoardSpeed = speedOfChoice(*this);
    HighSpeedPulse = choice().isHighSpeed;
    // Each form has a setting that the other lacks, so the one that no longer applies is reset.
    if (HighSpeedPulse)
        pMode = 0;
    else
        endsOnVoltage = false;
    if (!choice().offersModes)
        modeByHand = pulse::Mode::None;
    if (choice().isGsm) {
        if (isUnset(levels[0].time))
            levels[0].time = timeText(gsmHighMs, u"0.000");
        // completePeriod fills only an empty time, so the old one has to go first.
        levels[1].time.clear();
        completePeriod();
    }
    // Only the first character is forced: "ANNN" becomes "4NNN", and the rest stays as chosen.
    if (BoardSpeed == 1)
        levels[0].options =
            levels[0].options.isEmpty() ? defaultLevelOptions : u'4' + levels[0].options.mid(1);
}

// choose() changes more than the choice, so a copy taken beforehand supplies what must survive.
void PulseTable::restoreChoice(int index)
{
    const PulseTable stored = *this;
    choose(index);
    if (HighSpeedPulse && storedSpeed < slowestHighSpeedMs) {
        levels[1].time = stored.levels[1].time; // now the second of many
        return;
    }
    // The step's own speed outranks the choice's. A pulse stored with 5 ms under a high-speed
    // choice is not below 4 ms, so it stays in the two-level form with its levels and mode.
    BoardSpeed = storedSpeed;
    HighSpeedPulse = false;
    levels = stored.levels;
    pMode = stored.pMode;
}

void PulseTable::typeBoardSpeed(const QString &text)
{
    BoardSpeed = StrToFloatAny(text).value_or(0);
    BrdSpdChanged = true;
    // The choice itself stays as it is, so this flag and choice().isHighSpeed can differ.
    HighSpeedPulse = BoardSpeed < slowestHighSpeedMs;
    if (HighSpeedPulse)
        pMode = 0;
    else
        endsOnVoltage = false;
}

// More than two rows need both the flag and a high-speed choice. The span points into `levels` and
// ends with any resize.
std::span<const PulseLevel> PulseTable::shownLevels() const
{
    return std::span(levels).first(HighSpeedPulse && choice().isHighSpeed ? levels.size() : twoLevels);
}

// Rows lacking a value or a time are skipped and the others close up, so rows 1 and 3 become two
// successive levels.
std::vector<PulseLevel> PulseTable::filledLevels() const
{
    std::vector<PulseLevel> filled;
    std::ranges::copy_if(shownLevels(), std::back_inserter(filled), [](const PulseLevel &level) {
        return !level.value.isEmpty() && !level.time.isEmpty();
    });
    return filled;
}

double PulseTable::timeMs(const PulseLevel &level) const
{
    return StrToFloatAny(level.time).value_or(0) * msPer(unit);
}

// 0.25 ms is 0.00025 s, which a mask with three decimals would lose.
QString PulseTable::timeText(double ms, QStringView mask) const
{
    // In seconds too, the text keeps the microseconds.
    return numberText(mask.toString().append(unit == TimeUnit::Seconds ? "###" : ""), ms / msPer(unit));
}

PulseTiming PulseTable::timing() const
{
    // The period covers the first two levels only, and is rounded after adding, so that two
    // roundings do not pile up.
    return {.tickUs = microseconds(BoardSpeed),
            .highUs = microseconds(timeMs(levels[0])),
            .periodUs = microseconds(timeMs(levels[0]) + timeMs(levels[1]))};
}

bool PulseTable::isTimeSuspect(int level) const
{
    // High-speed levels should last whole milliseconds: 1.5 ms leaves 1500 % 1000 = 500 and is
    // suspect. With two levels, the second time is judged through the period.
    if (shownLevels().size() > twoLevels)
        return microseconds(timeMs(levels[size_t(level)])) % 1000 != 0;
    return level == 0 ? isHighTimeOffTick(timing()) : isPeriodOffTick(timing());
}

bool PulseTable::isHighTimeRounded() const
{
    // A tick of 10000 and a high time of 25000 leave 5000, so the time is rounded. The test for a
    // positive tick also prevents a division by zero.
    const PulseTiming times = timing();
    return !HighSpeedPulse && modeByHand == pulse::Mode::TenMs && times.tickUs > 0
           && times.highUs % times.tickUs != 0;
}

void PulseTable::completePeriod()
{
    // With a 10 ms tick and a high time of 2.5 ms, the second time becomes 7.5 ms. Nothing is
    // written when no time is left.
    const double restMs = BoardSpeed - timeMs(levels[0]);
    if (shownLevels().size() == twoLevels && !levels[0].time.isEmpty() && levels[1].time.isEmpty()
        && restMs > 0)
        levels[1].time = timeText(restMs, u"#.00##");
}

// Adds the numbers as typed, without conversion, over all shown levels, unlike timing().
double PulseTable::PulsePeriod() const
{
    double period = 0;
    for (const PulseLevel &level : shownLevels())
        period += StrToFloatAny(level.time).value_or(0);
    return period;
}

// Each level adds its start and its end, which draws a step. Value 2 for 1 and value 0 for 3 give
// (0,0), (0,2), (1,2), (1,0), (4,0).
std::vector<QPointF> PulseTable::profile(int repetitions) const
{
    std::vector<QPointF> points{{0, 0}};
    for (int repetition = 0; repetition < repetitions; ++repetition) {
        for (const PulseLevel &level : shownLevels()) {
            const double time = StrToFloatAny(level.time).value_or(0);
            if (time <= 0)
                continue;
            const QPointF start(points.back().x(), vbVal(level.value));
            points.insert(points.end(), {start, start + QPointF(time, 0)});
        }
    }
    return points;
}

Result<void> PulseTable::CheckMLP() const
{
    constexpr qint64 longestPeriodUs = 160000;
    const std::vector<PulseLevel> filled = filledLevels();
    qint64 period = 0;
    // The first failure in row order is reported. A single level is both first and last, so both
    // outer minimums apply to it. With no level the check passes, and storing reports that case
    // itself.
    for (size_t index = 0; index < filled.size(); ++index) {
        const qint64 time = microseconds(timeMs(filled[index]));
        const bool isLast = index + 1 == filled.size();
        period += time;
        if (index == 0 && time < pulse::shortestOuterUs)
            return failure(pulse::FirstTooShort);
        if (isLast && time < pulse::shortestOuterUs)
            return failure(pulse::LastTooShort);
        if (isLast)
            continue;
        if (time < pulse::shortestUs)
            return failure(pulse::TooShort);
        if (time > pulse::longestUs)
            return failure(pulse::TooLong);
        if (period > longestPeriodUs)
            return failure("Maximum Pulse Period: 160 mS");
        if (filled[index].options.startsWith(u'A', Qt::CaseInsensitive))
            return failure(pulse::Autorange);
    }
    return {};
}

} // namespace editor
