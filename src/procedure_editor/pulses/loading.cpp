/*
 * Fills the dialog's table from the steps of a stored pulse. loadPulse asks extentOfPulse whether
 * the active step belongs to a Do, its levels and a Loop: such a group goes through loadLevels, a
 * single two-level step through loadTwoLevels and then restoreBoardSpeed. That last order matters,
 * because the board choice can depend on the times already in the table. The table's unit must be
 * set beforehand, as times are converted to it while they are read. Storing relies on the same
 * extentOfPulse to know which steps it replaces.
 */
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/pulses/pulsesteps.h"

namespace editor {
namespace {

constexpr qsizetype shownOptions = 4;

// Empty when the slot holds no time end. Only a plain number can be converted to the table's unit;
// an end with another parameter is shown by its own text.
QString timeOf(const PulseTable &table, const TStepInfo &step, int slot, QStringView mask)
{
    const EndSlot &end = step.Ends[slot];
    if (!pulse::timeEnds.contains(end.EndType))
        return {};
    return end.EndParam == plainValue ? table.timeText(asTyped(end.EndValue.Value), mask)
                                      : EndValueText(step, slot);
}

QString voltageEndOf(const TStepInfo &step, int slot)
{
    return step.Ends[slot].EndType == EndKind::Voltage ? EndValueText(step, slot) : QString();
}

// The slot may hold a report of another type, whose value must not appear as this count.
QString countOf(const TStepInfo &step, int slot, ReportKind type)
{
    return step.Reports[slot].RptType == type ? ReportValueText(step, slot) : QString();
}

// Needs at least one step, since the maximum of an empty range is undefined.
void loadLevels(std::span<const TStepInfo> levels, PulseTable &table)
{
    // Comes before the levels are filled, because choose() may itself write a time or options into
    // them. The flag is set afterwards, because choose() derives it from the choice.
    table.choose(HighSpeed);
    table.HighSpeedPulse = true;
    table.PulseType =
        std::ranges::max(levels, {}, &TStepInfo::StepType).StepType; // not that of an empty step
    // Only ever grows, so that the dialog keeps its spare rows and a longer pulse still fits.
    table.levels.resize(std::max(table.levels.size(), levels.size()));
    for (auto level = table.levels.begin(); const TStepInfo &step : levels) {
        *level++ = {.value = ModeValueText(step),
                    .voltageEnd = voltageEndOf(step, pulse::levelVoltageEnd),
                    .time = timeOf(table, step, pulse::timeHigh, u"#.###"),
                    .options = step.Options.text().left(shownOptions)};
    }
}

// The high level lies in the step's mode value, the low one in one of its limit slots.
void loadTwoLevels(const TStepInfo &step, PulseTable &table)
{
    const auto control = std::ranges::find(pulse::controls, step.StepMode, &pulse::Control::high);
    table.PulseType = step.StepType;
    // The position in the list is the index that storing uses again; a mode that is not listed
    // falls back to the first control.
    table.pMode = control == pulse::controls.end() ? 0 : int(control - pulse::controls.begin());
    // Value and formula share one text, so "2|F1" gives the value "2". The formula has its own
    // field, and storing joins the two again.
    table.levels[0] = {.value = ModeValueText(step).section(u'|', 0, 0),
                       .voltageEnd = voltageEndOf(step, pulse::voltageEnd),
                       .time = timeOf(table, step, pulse::timeHigh, u"0.00##"),
                       .options = step.Options.text().left(shownOptions),
                       .formula = step.ModeValue.StringValue};
    table.levels[1] = {.value = LimitValueText(step, pulse::lowLevel).section(u'|', 0, 0),
                       .time = timeOf(table, step, pulse::timeLow, u"0.00##"),
                       .formula = step.Limits[pulse::lowLevel].LimitSValue};
    table.stepDuration = countOf(step, pulse::duration, ReportKind::ReportsPerStep);
    table.reportInterval = countOf(step, pulse::interval, ReportKind::PulsesPerReport);
}

// Gives 0 for a slot without a hidden limit, so callers cannot tell that from a stored 0.
int hiddenValue(const TStepInfo &step, int slot)
{
    const LimitSlot &limit = step.Limits[slot];
    return hiddenLimits.contains(limit.Limit) ? int(std::lround(limit.LimitValue)) : 0;
}

// Returns a message only when a step without a stored speed has the ten-millisecond mode.
QString restoreBoardSpeed(const TStepInfo &step, PulseTable &table)
{
    if (isNextGeneration()) {
        table.choose(0);
        return {};
    }
    // The number is checked before the cast, so that one outside the enumeration becomes None.
    const int stored = hiddenValue(step, pulse::mode);
    const auto mode =
        stored >= 0 && stored <= int(pulse::Mode::Gsm) ? pulse::Mode(stored) : pulse::Mode::None;
    // Set before the choice is made, because choose() drops it again where the choice offers no
    // modes.
    if (step.ManPulseMode && mode != pulse::Mode::Gsm)
        table.modeByHand = mode;
    // Stored in whole microseconds, held in milliseconds: 800 becomes 0.8.
    table.storedSpeed = hiddenValue(step, pulse::minorTick) / 1000.0;
    if (table.storedSpeed > 0) {
        const int index = hiddenValue(step, pulse::boardSpeed);
        table.restoreChoice(index >= 0 ? index : choiceForMode(mode));
        return {};
    }
    // Taken before choose(), which can replace the times that the period is made of.
    const qint64 periodUs = table.timing().periodUs;
    table.choose(choiceForPeriod(mode, periodUs));
    return mode == pulse::Mode::TenMs ? QString("Pulse Mode 1, PulsePeriod = %1").arg(periodUs) : QString();
}

} // namespace

// With the Do at 3 and the Loop at 6, levels() is 6 - 3 - 1 = 2, for steps 4 and 5. Whatever does
// not form a proper group yields the step alone, with no levels.
PulseExtent extentOfPulse(const Steps &steps, int ActiveStep)
{
    const PulseExtent alone{ActiveStep, ActiveStep};
    if (pulseSteps.contains(steps[ActiveStep].StepType) && !steps[ActiveStep].MultiLevelPulseStep)
        return alone;
    const PulseExtent extent{FindDoStepBack(ActiveStep, steps), FindLoopStepForward(ActiveStep, steps)};
    // Do and Loop must also be of the same nesting level, or they belong to different loops.
    const StepKind first = steps[extent.StartingPulseStep].StepType,
                   last = steps[extent.EndingPulseStep].StepType;
    if (extent.levels() == 0 || !doSteps.contains(first) || !loopSteps.contains(last)
        || LoopLevel(first) != LoopLevel(last))
        return alone;
    // Storing replaces all between the two, so that nothing but levels and empty steps may stand there.
    const auto between =
        std::span(steps).subspan(size_t(extent.StartingPulseStep + 1), size_t(extent.levels()));
    const auto isLevel = [](const TStepInfo &step) {
        return step.StepType == StepKind::None
               || (pulseSteps.contains(step.StepType) && !pulse::hasTwoLevels(step));
    };
    return std::ranges::all_of(between, isLevel) ? extent : alone;
}

// Steps that form a proper group, and two-level pulse steps, are not broken; a Do or Loop without
// such a group is.
bool isPulseBroken(const Steps &steps, int ActiveStep)
{
    if (extentOfPulse(steps, ActiveStep).levels() > 0)
        return false;
    const auto isLevel = [&](int index) {
        return pulseSteps.contains(steps[index].StepType) && steps[index].MultiLevelPulseStep;
    };
    if (!isLevel(ActiveStep))
        return !pulseSteps.contains(steps[ActiveStep].StepType);
    // Walks over the neighbouring levels to the first step on either side that is none. With
    // levels at 4 and 5 and a Do at 3, `before` ends at 3, and that Do without its Loop makes the
    // pulse broken.
    int before = ActiveStep, behind = ActiveStep;
    while (before > 0 && isLevel(before))
        --before;
    while (behind < MaxStepIndex(steps) && isLevel(behind))
        ++behind;
    return doSteps.contains(steps[before].StepType) || loopSteps.contains(steps[behind].StepType);
}

QString loadPulse(const Steps &steps, int ActiveStep, PulseTable &table)
{
    const PulseExtent extent = extentOfPulse(steps, ActiveStep);
    const TStepInfo &step = steps[ActiveStep];
    if (extent.levels() > 0) {
        loadLevels(std::span(steps).subspan(size_t(extent.StartingPulseStep + 1), size_t(extent.levels())),
                   table);
        // The Loop carries what concerns the whole pulse: its first end is the duration, its first
        // report the interval.
        const TStepInfo &loop = steps[extent.EndingPulseStep];
        table.stepDuration = EndValueText(loop, 0);
        table.reportInterval = countOf(loop, 0, ReportKind::LoopCount);
        return {};
    }
    if (step.MultiLevelPulseStep) { // a level that has lost its Do or Loop
        loadLevels({&step, 1}, table);
        return {};
    }
    loadTwoLevels(step, table);
    return restoreBoardSpeed(step, table);
}

} // namespace editor
