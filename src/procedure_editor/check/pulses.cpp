/*
 * Walks the steps once and tells two uses of pulse steps apart. A pulse by itself is checked for
 * its pre step, its high time and its report interval. Levels are pulse steps between a Do and a
 * Loop, recognised by the first of them having no TimeLow end; their pre step is the one before
 * the Do, and their times and ranges are checked together when the Loop is reached. Some codes
 * here replace earlier ones and others give way to them, so the order of the tests matters.
 */
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/levelrules.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// What pulses need of their levels and of the steps around them.
namespace editor {
namespace {

using enum StepKind;

bool leadsInto(const TStepInfo &preStep, const TStepInfo &pulseStep, int entry, bool isLevel)
{
    // The table pairs a pulse mode with the plain mode its pre step must have. A pulse mode that
    // isn't in the table accepts any. A level uses the mode of its pre step unchanged.
    const auto control = std::ranges::find(pulse::controls, pulseStep.StepMode, &pulse::Control::high);
    const bool modeFits = isLevel ? preStep.StepMode == pulseStep.StepMode
                                  : control == pulse::controls.end() || preStep.StepMode == control->plain;
    return modeFits && preStep.StepType == (pulseStep.StepType == PulseCharge ? Charge : Discharge)
           && preStep.Options.StepRange == pulseStep.Options.StepRange
           && preStep.Ends[0].EndType == EndKind::StepTime && preStep.Ends[0].EndGoto == entry;
}

// `entry` is the pulse step itself, or the Do step before its first level.
void checkPulseEntry(CheckedSteps &steps, int index, int entry)
{
    bool isSound = leadsInto(steps[entry - 1], steps[index], entry, entry != index);
    for (int other = 0; other <= steps.last(); ++other) {
        for (int slot = 0; slot < endSlots; ++slot) {
            // The pre step is the one way in. Any other jump gets its own mark, and the pulse step
            // is marked too, even if its pre step is right.
            if (other != entry - 1 && steps[other].Ends[slot].EndGoto == entry) {
                steps.marks(other).GotoErr[slot] = mark::jump::ToPulse;
                isSound = false;
            }
        }
    }
    if (!isSound)
        steps.marks(index).TypeErr = mark::type::BadPulsePreStep;
}

// What the step's row in a file has no room for.
void checkPulseRoom(const TStepInfo &step, TStepError &marks)
{
    for (int slot = 0, formulas = 0; slot < endSlots; ++slot) {
        // The count goes up only for formula ends, as && skips the second half for others. The
        // first ones up to the maximum pass and those beyond it are marked.
        if (step.Ends[slot].EndType == EndKind::Function && ++formulas > pulse::mostFormulaEnds)
            marks.EndTypeErr[slot] = mark::end::Illegal;
    }
    for (int slot = 0, actions = 0; slot < reportSlots; ++slot) {
        if (pulse::actions.contains(step.Reports[slot].RptType) && ++actions > pulse::mostActions)
            marks.RptTypeErr[slot] = mark::report::Illegal;
    }
}

// Nothing for a value that isn't one; the fields tell that.
std::optional<qint64> highTimeUs(const TStepInfo &step)
{
    const EndSlot &end = step.Ends[pulse::timeHigh];
    if (end.EndType != EndKind::TimeHigh || end.EndParam != plainValue)
        return {};
    // Milliseconds to microseconds. Rounding rather than cutting makes 0.29 give 290 even if the
    // stored fraction lies a little below it.
    return std::llround(end.EndValue.Value * 1000.0);
}

// The boards of some systems play whole ticks only.
bool countsTicks()
{
    const int system = systemSettings().SystemType;
    // Compares by number, so the system types between these two must stay next to each other in
    // that order.
    return system >= systems::formation && system <= systems::primaryCell;
}

// A mode chosen by hand is played as it is, and so are whole ticks.
void checkHighTime(const TStepInfo &step, TStepError &marks)
{
    // A missing time is replaced by the shortest allowed, which isn't below itself and so passes.
    if (!step.ManPulseMode && !countsTicks() && !isNextGeneration()
        && highTimeUs(step).value_or(pulse::shortestUs) < pulse::shortestUs)
        marks.EndValueErr[pulse::timeHigh] = mark::endValue::PulseTooShort;
}

bool isShort(const TStepInfo &step)
{
    // The pulse mode is kept as a number in the value of a limit slot, so it is rounded before it
    // is compared.
    const int mode = int(std::nearbyint(step.Limits[pulse::mode].LimitValue));
    return mode == int(pulse::Mode::HundredUs) || mode == int(pulse::Mode::Gsm);
}

// The board takes a missing interval for 65,536 pulses, but for one where it counts ticks or plays short
// ones.
void checkInterval(const TStepInfo &step, TStepError &marks)
{
    if (countsTicks() || isNextGeneration() || isShort(step))
        return;
    const ReportSlot &interval = step.Reports[pulse::interval];
    const auto ends = [](const EndSlot &end) {
        return EndKinds{EndKind::Voltage, EndKind::Function}.contains(end.EndType);
    };
    // An interval of zero counts as missing, just like another kind of report in its slot.
    const bool isMissing = interval.RptType != ReportKind::PulsesPerReport || interval.RptValue.Value == 0;
    const bool hasDuration = step.Reports[pulse::duration].RptType == ReportKind::ReportsPerStep;
    // A pulse with two levels, no interval and nothing but a StepTime end is marked. A Voltage or
    // Function end would spare it, unless a duration is set as well. An existing type code is
    // kept.
    if (pulse::hasTwoLevels(step) && isMissing && (hasDuration || std::ranges::none_of(step.Ends, ends))
        && !marks.TypeErr)
        marks.TypeErr = mark::type::EndlessPulse;
}

ErrorMark levelTimeMark(qint64 time, bool isFirst, bool isLast)
{
    if (time < pulse::shortestUs)
        return mark::endValue::PulseTooShort;
    if (time > pulse::longestUs)
        return mark::endValue::PulseTooLong;
    // The first and last levels must last longer than those between them. A single level is both,
    // and is reported as the first.
    if (time >= pulse::shortestOuterUs || !(isFirst || isLast))
        return 0;
    return isFirst ? mark::endValue::FirstPulseTooShort : mark::endValue::LastPulseTooShort;
}

void checkLevel(const TStepInfo &level, TStepError &marks, bool isFirst, bool isLast)
{
    // A level with two levels of its own overrides any type code, while the rule on charging gives
    // way to one.
    if (pulse::hasTwoLevels(level))
        marks.TypeErr = mark::type::Invalid;
    else if (level.StepType == PulseCharge && !marks.TypeErr)
        marks.TypeErr = mark::type::OnlyDischargeLevels;
    // The range is a character, so autorange and anything else outside '1' to '4' is caught here.
    if (level.Options.StepRange < '1' || level.Options.StepRange > '4')
        marks.OptionErr = mark::option::AutorangeLevel;
    const std::optional<qint64> time = highTimeUs(level);
    // Written only when there is a fault, so the code of a field check isn't wiped out.
    if (const ErrorMark code = time ? levelTimeMark(*time, isFirst, isLast) : ErrorMark(0))
        marks.EndValueErr[pulse::timeHigh] = code;
}

// No tester starts levels that break these rules.
void checkLevels(CheckedSteps &steps, int first, int loop)
{
    qint64 timeInRange = 0;
    for (int index = first; index < loop; ++index) {
        if (!pulseSteps.contains(steps.type(index)))
            continue;
        const bool isLast = index + 1 == loop;
        checkLevel(steps[index], steps.marks(index), index == first, isLast);
        // A level without a readable time counts as long enough, so one bad field doesn't cause a
        // second message about its range.
        timeInRange += highTimeUs(steps[index]).value_or(pulse::shortestInRangeUs);
        if (isLast || steps[index].Options.StepRange == steps[index + 1].Options.StepRange)
            continue;
        // Adds up neighbouring levels on the same range and marks the last before a change. Two of
        // 300 and 400 us on range 1 followed by range 2 are judged by their 700 us. The stretch
        // that runs up to the Loop isn't judged.
        if (timeInRange < pulse::shortestInRangeUs)
            steps.marks(index).OptionErr = mark::option::RangeTimeTooShort;
        timeInRange = 0;
    }
}

} // namespace

void checkPulses(CheckedSteps &steps)
{
    constexpr auto takingNoTime = doSteps | loopSteps | Pause | AdvanceCycle;
    bool amongLevels = false;
    int firstLevel = 0;
    for (int index = 0; index <= steps.last(); ++index) {
        if (pulseSteps.contains(steps.type(index))) {
            const bool followsDo = doSteps.contains(steps.type(index - 1));
            if (!amongLevels && followsDo) {
                // Decided at the first pulse after a Do and kept until the Loop. A first pulse
                // with a TimeLow end is an ordinary pulse that happens to stand in a loop.
                amongLevels = steps[index].Ends[pulse::timeLow].EndType != EndKind::TimeLow;
                firstLevel = index;
            }
            // Later levels are entered from the level before them, so only the first one has its
            // entry checked.
            if (!amongLevels || followsDo)
                checkPulseEntry(steps, index, amongLevels ? index - 1 : index);
            if (!amongLevels) {
                checkHighTime(steps[index], steps.marks(index));
                checkInterval(steps[index], steps.marks(index));
            }
            checkPulseRoom(steps[index], steps.marks(index));
        } else if (amongLevels && loopSteps.contains(steps.type(index))) {
            // The step after the Loop has to take time, and these types don't.
            if (takingNoTime.contains(steps.type(index + 1)))
                steps.marks(index).TypeErr = mark::type::NoTimeAfterPulse;
            // Waits for the Loop because the last level has a rule of its own, and where it is
            // isn't known before.
            if (!isNextGeneration())
                checkLevels(steps, firstLevel, index);
            amongLevels = false;
        } else if (amongLevels && !isNextGeneration() && steps.type(index) != None) {
            steps.marks(index).TypeErr = mark::type::Invalid; // no board plays it among the levels
        }
    }
}

} // namespace editor
