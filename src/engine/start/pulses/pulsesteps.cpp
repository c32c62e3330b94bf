/*
 * Checks where pulse steps may stand, in two passes that don't depend on each other.
 * CheckMultiLevelPulses walks through the procedure with a TrainScan, which keeps track of the
 * open train and the time spent in its present range, and stops at the first step with a fault.
 * CheckPulseSteps finds the step by which pulsing begins and has checkHandOver compare it with the
 * step before and look for other ways in.
 */
#include "engine/start/pulses/pulsesteps.h"

#include "engine/link/vocabulary.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/rows.h"

#include <bitset>

namespace engine::start {
namespace {

using namespace records;

enum Event : int {
    Passed = 0,
    NoLevelInTrain = 311,
    OnlyDischargeLevels = 312,
    TooManyLevels = 313,
    WrongBoardType = 314,
    OnlyOneChannelBoards = 315,
    FirstLevelTooShort = 316,
    TimeNoNumber = 317,
    LevelTooShort = 318,
    WrongRange = 320,
    RangeTimeTooShort = 321,
    LastRangeTimeTooShort = 322,
    NestedTrains = 323,
    LevelTooLong = 324,
    LevelOutsideTrain = 325,
    LastLevelTooShort = 327,
    NoTimeBehindTrain = 329,
    PulseFirst = 330,
    OtherDirection = 331,
    OtherMode = 332,
    OtherRange = 333,
    NoTimeEnd = 334,
    NoGotoToPulse = 336,
    ForeignGoto = 337,
};

// Milliseconds
constexpr double shortestLevel = 0.1, longestLevel = 10, shortestOuterLevel = 1;
constexpr double shortestRangeTime = 0.5, shortestRangeTimeInLoop1 = 0.6;
constexpr int maxLevels = 16;

bool isLevel(const StepParam &step)
{
    return endKindOf(step.Ends[0].SType) == EndKind::PulseLow && isBlank(step.Ends[1].SType);
}

bool takesNoTime(const StepParam &step)
{
    using namespace StepKind;
    const int kind = stepKindOf(step);
    return isDo(kind) || isLoop(kind) || link::isOneOf(kind, AdvanceCycle, Pause, Subroutine, Analyzer);
}

// Of several faults at one step the last one found is told.
class TrainScan
{
public:
    TrainScan(const CompileTarget &target, const StepImage &steps) : m_target(target), m_steps(steps) {}

    Refusable<void> run()
    {
        for (int number = 1; number < m_steps.count(); ++number) {
            if (isDo(m_steps.kind(number)) && isLevel(m_steps[number + 1])) {
                // Moves on to the first level within the same turn, so that the Do step isn't
                // counted as a level.
                m_open.set(m_steps.kind(number++) - StepKind::Do1);
                m_levels = 0;
            } else {
                note(isLevel(m_steps[number]) && !isDo(m_steps.kind(number - 1))
                         && m_steps.kind(number - 1) != StepKind::PulseDischarge,
                     LevelOutsideTrain);
            }
            // Closing comes before adding, so the Loop step that ends a train isn't counted as a
            // level. Other steps in an open train go through addLevel, where those that aren't
            // levels are refused.
            if (const int kind = m_steps.kind(number); isLoop(kind) && m_open[kind - StepKind::Loop1])
                closeTrain(number);
            note(m_open.count() > 1, NestedTrains);
            if (m_open.any())
                addLevel(m_steps[number]);
            // These two faults are told for the step before, as the condition counts as 1. With
            // LastLevelTooShort the scan stands on the Loop step, one behind the level at fault.
            if (m_fault != Passed)
                return refusalAt(number - link::isOneOf(m_fault, LevelOutsideTrain, LastLevelTooShort),
                                 m_fault);
        }
        return {};
    }

private:
    void note(bool broken, Event fault) { m_fault = broken ? fault : m_fault; }

    // The step at number - m_levels is the first level, to which the loop returns. If its range
    // differs from the last one, the time in the last range must reach a minimum too. Say the
    // first level has range 1 and only the last has range 2: in loop 1, 0.3 ms gives
    // LastRangeTimeTooShort, while 0.7 ms satisfies the 0.6 for the range but misses the 1 ms for
    // an outer level and gives LastLevelTooShort.
    void closeTrain(int number)
    {
        const int loop = m_steps.kind(number) - StepKind::Loop1;
        m_open.reset(loop);
        if (m_levels > maxLevels)
            m_fault = TooManyLevels;
        else if (m_steps[number - m_levels].Range != m_range
                 && m_rangeTime < (loop == 0 ? shortestRangeTimeInLoop1 : shortestRangeTime))
            m_fault = LastRangeTimeTooShort;
        else
            note(m_time < shortestOuterLevel, LastLevelTooShort);
        note(takesNoTime(m_steps[number + 1]), NoTimeBehindTrain);
    }

    // The time in the range being left has to be compared before m_rangeTime starts anew. Two
    // levels of 0.2 ms in range 2 add up to 0.4, so a level in range 3 behind them gives
    // RangeTimeTooShort.
    void addLevel(const StepParam &step)
    {
        const bool isFirst = ++m_levels == 1;
        const bool hasRange = step.Range >= '1' && step.Range <= '4';
        const bool changesRange = !isFirst && hasRange && step.Range != m_range;
        note(!hasRange, WrongRange);
        note(changesRange && m_rangeTime < shortestRangeTime, RangeTimeTooShort);

        const std::optional<double> time = platform::parseFloat(platform::trimmedText(step.Ends[0].Value));
        m_range = hasRange ? step.Range : m_range;
        m_time = time.value_or(0);
        // Rounded, so that levels which add up to a limit reach it.
        m_rangeTime = std::nearbyint(((isFirst || changesRange ? 0 : m_rangeTime) + m_time) * 1e9) / 1e9;

        const Event fault = time ? faultOfLevel(step, isFirst) : TimeNoNumber;
        note(fault != Passed, fault);
    }

    // The order decides what is told: a wrong board shows only with a level whose time and kind
    // are in order. A first level of 0.5 ms lies within the general limits of 0.1 and 10 and still
    // fails the 1 ms that it needs.
    Event faultOfLevel(const StepParam &step, bool isFirst) const
    {
        if (m_time < shortestLevel)
            return LevelTooShort;
        if (m_time > longestLevel)
            return LevelTooLong;
        if (!isLevel(step))
            return NoLevelInTrain;
        if (stepKindOf(step) != StepKind::PulseDischarge)
            return OnlyDischargeLevels;
        if (!m_target.isBoard(3, 4))
            return WrongBoardType;
        if (m_target.TickGroup() != 1)
            return OnlyOneChannelBoards;
        return isFirst && m_time < shortestOuterLevel ? FirstLevelTooShort : Passed;
    }

    const CompileTarget &m_target;
    const StepImage &m_steps;
    std::bitset<4> m_open; // by the number of the Do step
    int m_levels = 0;
    char m_range = 0;
    double m_time = 0;
    double m_rangeTime = 0; // spent in the present range
    // Belongs to the step in hand, since run returns as soon as a step has set it.
    Event m_fault = Passed;
};

// `entry` is where the step before it hands over: the pulse step itself, or the Do step of its train.
Refusable<void> checkHandOver(const StepImage &steps, int entry, int pulse)
{
    // No step stands before step 1 that could hand over.
    if (entry == 1)
        return refusalAt(entry, PulseFirst);
    const int regular = entry - 1;
    const StepParam &before = steps[regular];
    const int direction = steps.kind(pulse) == StepKind::PulseCharge ? StepKind::Charge : StepKind::Discharge;
    const std::pair<bool, Event> rules[] = {
        {isPulse(steps.kind(pulse)) && steps.kind(regular) != direction, OtherDirection},
        {steps[pulse].Mode != before.Mode, OtherMode},
        {steps[pulse].Range != before.Range, OtherRange},
        {endKindOf(before.Ends[0].SType) != EndKind::StepTime, NoTimeEnd},
        {gotoStepOf(before.Ends[0]) != entry, NoGotoToPulse}};
    for (const auto &[broken, event] : rules) {
        if (broken)
            return refusalAt(regular, event);
    }
    // Numbers past the last step read as empty and give the target 0, which can't match because
    // `entry` is at least 2 here. The pulse step's own ends are searched too.
    for (int number = 1; number < maxProcedureSteps; ++number) {
        const auto goesThere = [&](const EndParam &end) { return gotoStepOf(end) == entry; };
        if (number != regular && std::ranges::any_of(steps[number].Ends, goesThere))
            return refusalAt(number, ForeignGoto);
    }
    return {};
}

} // namespace

Refusable<void> CheckMultiLevelPulses(const CompileTarget &target, const StepImage &steps)
{
    return TrainScan(target, steps).run();
}

Refusable<void> CheckPulseSteps(const CompileTarget &target, const StepImage &steps)
{
    // Boards 3 and 4 begin pulsing at the Do step of a train, others at the pulse step itself.
    // Added to the number below, the flag counts as 1 or 0 and so leads to the pulse step in both
    // cases.
    const bool runsTrains = target.isBoard(3, 4);
    for (int number = 1; number <= steps.count(); ++number) {
        if (runsTrains ? !isDo(steps.kind(number)) || !isLevel(steps[number + 1])
                       : !isPulse(steps.kind(number)))
            continue;
        if (Refusable<void> checked = checkHandOver(steps, number, number + runsTrains); !checked)
            return checked;
    }
    return {};
}

} // namespace engine::start
