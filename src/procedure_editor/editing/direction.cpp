/*
 * Works out from a step's type, mode, limits and options which way it drives the voltage, and from
 * that which of its ends it can come to. The directionOf overloads give steps and operators a
 * common Up or Down, which the other functions compare. After an edit, leaveOtherDirection and
 * dropOperOfOtherType clear operators by what opersLeadingTo returns. For the whole procedure,
 * unreachedEnds asks endsInVain and leadsAway about each step and puts the answer into sentences.
 * Indices and GOTOs count from 0, and ends of steps[0] marked ChanSafetyEnds are weighed as guards
 * of the later steps.
 */
#include "procedure_editor/editing/direction.h"

#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "procedure_editor/editing/gridlayout.h"

namespace editor {
namespace {

using enum StepKind;

constexpr StepKinds charges{Charge, ExtChg, PulseCharge, ExternalPulseCharge, ChgFunc, EmlpChg, SmbCharge};
constexpr StepKinds discharges{Discharge, ExtDis, PulseDischarge, DisFunc, EmlpDis};

// Goes by the type alone, so a Scan comes out as None here; the overload for a whole step reads
// the sign of its set value instead.
Direction directionOf(StepKind type)
{
    return charges.contains(type)      ? Direction::Up
           : discharges.contains(type) ? Direction::Down
                                       : Direction::None;
}

// None is opposite to nothing, so this isn't the same as !=: a rest beside a charge gives false.
bool isOpposite(Direction one, Direction other)
{
    return one != Direction::None && other != Direction::None && one != other;
}

// A voltage limit counts as much as the voltage mode, since the current may fall once the limit is
// reached.
bool isVoltageControlled(const TStepInfo &step)
{
    constexpr LimitKinds voltages{LimitKind::Voltage, LimitKind::SmbVolt};
    return step.StepMode == ModeKind::Voltage
           || std::ranges::any_of(step.Limits,
                                  [&](const LimitSlot &limit) { return voltages.contains(limit.Limit); });
}

bool countsDown(const TStepInfo &step)
{
    return QChar::fromLatin1(step.Options.Option3).toUpper() == u'Y';
}

constexpr Opers thresholds{Oper::AtLeast, Oper::AtMost}, changes{Oper::Plus, Oper::Minus, Oper::BelowPeak};
constexpr EndKinds voltages{EndKind::Voltage, EndKind::AuxVolt}, currents{EndKind::Current, EndKind::Power};

constexpr EndKinds times = timeEnds | EndKinds{EndKind::HcTime, EndKind::LhcTime};
constexpr EndKinds temperatures{EndKind::Thermocouple,  EndKind::ThermocoupleT, EndKind::Thermistor,
                                EndKind::SmbThermistor, EndKind::TempNtc,       EndKind::TempPtc};

// The thresholds that the step comes to. By any other the end would be met as the step begins, or never.
Opers opersLeadingTo(const EndSlot &end, const TStepInfo &step)
{
    constexpr Opers rising{Oper::AtLeast}, falling{Oper::AtMost};
    constexpr EndKinds countedDown{EndKind::AmpHour, EndKind::WattHour};
    constexpr StepKinds constant{Charge, ChgFunc};
    // The overload for steps is needed here, as a Scan has a direction only through its value.
    const Direction direction = directionOf(step);
    if (voltages.contains(end.EndType))
        return direction == Direction::Up ? rising : direction == Direction::Down ? falling : thresholds;
    if (currents.contains(end.EndType)) {
        // Without a direction, or in a scan, a current or power can only be waited for from below.
        if (direction == Direction::None || step.StepType == Scan)
            return rising;
        // An empty set means that neither threshold leads to the end: a charge at constant current
        // has no falling current to wait for.
        return constant.contains(step.StepType) && !isVoltageControlled(step) ? Opers() : falling;
    }
    // Counters grow from step to end, except charge and energy when Option3 makes them run down;
    // then <= is the one that is met.
    if (countedEnds.contains(end.EndType))
        return countsDown(step) && countedDown.contains(end.EndType) ? falling : rising;
    return step.StepType == Rest && !end.ChanSafetyEnds ? thresholds : rising; // such as a temperature
}

// Of a step whose voltage nothing holds.
Direction presentDirection(const TStepInfo &step)
{
    constexpr StepKinds driven = functionSteps | StepKinds{Charge, Discharge};
    // Steps of other types, and those with a voltage mode or limit, get None, which keeps
    // leadsAway from reporting them.
    const bool isFree =
        step.StepType == Scan || (driven.contains(step.StepType) && !isVoltageControlled(step));
    return isFree ? directionOf(step) : Direction::None;
}

// Step 1 itself gets none, and an end whose GOTO is this very step is left out. The pointers refer
// to steps[0], so they hold only while the steps stay unchanged.
std::vector<const EndSlot *> safetyEndsFor(const Steps &steps, int index)
{
    std::vector<const EndSlot *> ends;
    for (const EndSlot &end : steps[0].Ends) {
        if (index > 0 && end.ChanSafetyEnds && end.EndType != EndKind::None && end.EndGoto != index)
            ends.push_back(&end);
    }
    return ends;
}

// The order matters: EndGoto is used as an index only after leadsToAStep has accepted it.
bool stopsTheTest(const Steps &steps, const EndSlot &end)
{
    return !leadsToAStep(end) || steps[end.EndGoto].StepType == End;
}

bool haveWayOn(const Steps &steps, const std::vector<const EndSlot *> &ends)
{
    return std::ranges::any_of(ends, [&](const EndSlot *end) { return !stopsTheTest(steps, *end); });
}

// True if all the voltage ends that the step has lie behind it, at least one of them is waited
// for, and no safety end leads on to another step. A constant-current charge that is to end at a
// voltage <= 3.0 is such a step. With no present direction no end counts as away, so the result is
// false.
bool leadsAway(const Steps &steps, int index)
{
    const TStepInfo &step = steps[index];
    const Direction direction = presentDirection(step);
    const auto isAway = [&](const EndSlot &end) { return isOpposite(directionOf(end.EndOp), direction); };
    std::vector<const EndSlot *> guards = safetyEndsFor(steps, index);
    std::erase_if(guards,
                  [&](const EndSlot *end) { return end->EndType != EndKind::Voltage || isAway(*end); });
    // What the step has beside its voltages ends it then, and such an end only checks the contacts.
    const bool isGuarded = !guards.empty() && std::ranges::any_of(step.Ends, [](const EndSlot &end) {
        return end.EndType != EndKind::None && end.EndType != EndKind::Voltage;
    });
    bool waits = false;
    for (const EndSlot &end : step.Ends) {
        if (end.EndType != EndKind::Voltage)
            continue;
        // One voltage end that isn't opposite to the direction is enough to clear the step.
        if (!isAway(end))
            return false;
        // In a guarded step, an end that stops the test and doesn't name the next step is taken
        // for a contact check and doesn't count.
        waits |= !isGuarded || end.EndGoto == index + 1 || !stopsTheTest(steps, end);
    }
    return waits && !haveWayOn(steps, guards);
}

bool isOfMode(const TStepInfo &step, const EndSlot &end)
{
    return (step.StepMode == ModeKind::Current && end.EndType == EndKind::Current)
           || (step.StepMode == ModeKind::Power && end.EndType == EndKind::Power);
}

// Only a held voltage lets the current or power of a charge fall. A discharge keeps what it is set to, unless
// it has a limit, such as a resistance. At constant power its current rises.
bool staysAbove(const TStepInfo &step, const EndSlot &end)
{
    constexpr ModeKinds constantModes{ModeKind::Current, ModeKind::Power};
    const bool isUnlimited =
        std::ranges::count(step.Limits, LimitKind::None, &LimitSlot::Limit) == limitSlots;
    const bool isConstant = (step.StepType == Charge && constantModes.contains(step.StepMode))
                            || (step.StepType == Discharge && isUnlimited
                                && (isOfMode(step, end) || step.StepMode == ModeKind::Power));
    // Values are compared only for the same quantity with the same EndParam. A charge set to 2
    // stays above an end at <= 0.1, but one at <= 3 is met at once, so it isn't unreached. Where
    // the two can't be compared, the end counts as unreached.
    const bool areComparable = isOfMode(step, end) && end.EndParam == step.ModeParam;
    return isConstant && !isVoltageControlled(step) && currents.contains(end.EndType)
           && end.EndOp == Oper::AtMost && (!areComparable || end.EndValue.Value < step.ModeValue.Value);
}

// Such as an overcurrent, which only a fault of the board brings.
bool exceedsSetPoint(const TStepInfo &step, const EndSlot &end)
{
    return isOfMode(step, end) && end.EndOp == Oper::AtLeast && end.EndParam == step.ModeParam
           && end.EndValue.Value > step.ModeValue.Value;
}

// Only current, power and Voltage ends can give true here, which endsInVain and unreachedEnds rely
// on.
bool isNeverReached(const TStepInfo &step, const EndSlot &end)
{
    return staysAbove(step, end)
           || (end.EndType == EndKind::Voltage && isOpposite(directionOf(end.EndOp), directionOf(step)));
}

QString textsOfNeverReached(const Steps &steps, int index, EndKinds types)
{
    const TStepInfo &step = steps[index];
    QStringList texts;
    for (int slot = 0; slot < shownEnds; ++slot) {
        if (types.contains(step.Ends[slot].EndType) && isNeverReached(step, step.Ends[slot]))
            texts << textOfEnd(steps, index, slot);
    }
    return texts.join(", ");
}

// What ends the step where all else has failed: its time, a hot cell, or a charge, pressure or signal that
// stops the test.
bool isLastResort(const Steps &steps, int index, const EndSlot &end)
{
    // An unused slot must be sorted out first, or its GOTO could make it pass for an end that
    // stops the test.
    if (end.EndType == EndKind::None || (voltages | currents).contains(end.EndType))
        return false;
    return (times | temperatures).contains(end.EndType)
           || (end.EndGoto != index + 1 && stopsTheTest(steps, end));
}

// The kinds of the ends that the step waits for in vain, until a last resort ends it. One that leads
// elsewhere than to the next step may check the contacts or sort out cells. So may a voltage that leads
// there, where the other cells soon jump over that step.
EndKinds endsInVain(const Steps &steps, int index)
{
    constexpr StepKinds constant{Charge, Discharge};
    constexpr float longestCheck = 3600; // seconds; what guards a charge takes longer
    const TStepInfo &step = steps[index];
    std::vector<const EndSlot *> guards = safetyEndsFor(steps, index);
    // Only guards that the step may come to in its normal course remain, so that a hot cell's jump
    // elsewhere isn't taken for a way on.
    std::erase_if(guards, [&](const EndSlot *end) {
        return isLastResort(steps, index, *end) || isNeverReached(step, *end);
    });
    if (!constant.contains(step.StepType) || haveWayOn(steps, guards))
        return {};
    const bool isLimited =
        std::ranges::any_of(step.Ends, [&](const EndSlot &end) { return isLastResort(steps, index, end); });
    // A time of 600 that jumps to a later working step sorts out cells, so a voltage end that
    // leads to the next step is then left alone.
    const bool jumpsInTime = std::ranges::any_of(step.Ends, [&](const EndSlot &end) {
        return end.EndType == EndKind::StepTime && end.EndValue.Value <= longestCheck
               && end.EndGoto != index + 1 && !stopsTheTest(steps, end);
    });
    EndKinds inVain;
    for (const EndSlot &end : step.Ends) {
        if (end.EndType == EndKind::None || isLastResort(steps, index, end) || exceedsSetPoint(step, end))
            continue;
        // A single end that can be reached brings the step to its end, whatever was gathered from
        // the slots before it.
        if (!isNeverReached(step, end))
            return {};
        const bool goesOn = end.EndGoto == index + 1;
        // A current that stays above its end counts if it leads to the next step, or if no last
        // resort ends the step. A voltage counts only if it leads to the next step and no timed
        // jump comes first.
        if (staysAbove(step, end) ? goesOn || !isLimited : goesOn && !jumpsInTime)
            inVain |= end.EndType;
    }
    return inVain;
}

} // namespace

// A scan with a positive value goes up, with a negative one down, and with 0 nowhere.
Direction directionOf(const TStepInfo &step)
{
    if (step.StepType != Scan)
        return directionOf(step.StepType);
    return step.ModeValue.Value > 0   ? Direction::Up
           : step.ModeValue.Value < 0 ? Direction::Down
                                      : Direction::None;
}

Direction directionOf(Oper oper)
{
    constexpr Opers rising{Oper::AtLeast, Oper::Plus}, falling{Oper::AtMost, Oper::Minus};
    return rising.contains(oper) ? Direction::Up : falling.contains(oper) ? Direction::Down : Direction::None;
}

// Counted ends with =, + or a multiple of the last value pass for any step, even a rest. Others
// need a direction and an operator that fits it.
bool isInOrdinaryCourse(const TStepInfo &step, const EndSlot &end)
{
    constexpr EndKinds counted = countedEnds | EndKinds{EndKind::StepTime, EndKind::LhcAhr, EndKind::LhcWhr};
    constexpr Opers counting{Oper::Equal, Oper::Plus, Oper::TimesLast};
    if (counted.contains(end.EndType) && counting.contains(end.EndOp))
        return true;
    const Direction direction = directionOf(step);
    if (direction == Direction::None || isNeverReached(step, end))
        return false;
    // BelowPeak has no direction of its own, so it has to be let through separately.
    const bool isPeak = direction == Direction::Up && end.EndOp == Oper::BelowPeak; // of a full NiMH cell
    return end.EndType == EndKind::Voltage
               ? isPeak || directionOf(end.EndOp) == direction
               : (counted | currents).contains(end.EndType) && opersLeadingTo(end, step).contains(end.EndOp);
}

QString textOfEnd(const Steps &steps, int index, int slot)
{
    QStringList cells;
    for (const Column column : {Column::EndType, Column::EndOp, Column::EndValue})
        cells << shownText(steps, {index, slot, column});
    return u'"' + cells.join(u' ') + u'"';
}

// `step` already holds the new type or options and `before` the old ones; with both the same,
// nothing is cleared.
void leaveOtherDirection(TStepInfo &step, TStepError &errors, const TStepInfo &before)
{
    const Direction now = directionOf(step), former = directionOf(before);
    // A rest's voltages are those to which a cell settles.
    const Opers ofOldVoltages = before.StepType == Rest && now != Direction::None ? thresholds | changes
                                : isOpposite(former, now)                         ? changes
                                                                                  : Opers();
    for (int slot = 0; slot < endSlots; ++slot) {
        const EndSlot &end = step.Ends[slot];
        // Only operators that led to the end before and no longer do are taken. From charge to
        // discharge, a voltage >= 4.2 loses its operator, while a <= 3.0 keeps it.
        const Opers left = opersLeadingTo(end, before) - opersLeadingTo(end, step);
        if (left.contains(end.EndOp) || (voltages.contains(end.EndType) && ofOldVoltages.contains(end.EndOp)))
            ClearEndOper(step, errors, slot);
    }
    // Unlike the operators, limits are touched only when up turns into down or the reverse; a
    // change to or from a rest leaves them.
    for (int slot = 0; slot < limitSlots && isOpposite(former, now); ++slot) {
        if (step.Limits[slot].Limit == LimitKind::Voltage)
            ClearLimitValue(step, errors, slot);
    }
}

void dropOperOfOtherType(TStepInfo &step, TStepError &errors, int slot)
{
    const EndSlot &end = step.Ends[slot];
    // Operators outside these two groups, such as =, stay. Those in `changes` go wherever the new
    // type offers them, since opersLeadingTo returns thresholds only. On a charge, a >= kept from
    // a voltage is cleared when the end becomes a current.
    const Opers chosen = rowOf(end.EndType).opers & (thresholds | changes);
    if ((chosen - opersLeadingTo(end, step)).contains(end.EndOp))
        ClearEndOper(step, errors, slot);
}

QStringList unreachedEnds(const Steps &steps)
{
    QStringList sentences;
    for (int index = 0; index <= ProcedureSteps(steps); ++index) {
        const EndKinds inVain = endsInVain(steps, index);
        // Currents come first, so a step gets one sentence even if its voltage end is in vain too.
        if (!(inVain & currents).empty()) {
            sentences << QString("Without a voltage limit, step %1 doesn't come to its end: %2.")
                             .arg(index + 1)
                             .arg(textsOfNeverReached(steps, index, inVain & currents));
        } else if (!inVain.empty() || leadsAway(steps, index)) {
            // What is left in inVain is Voltage, and both conditions imply a direction, so not Up
            // means Down here.
            const bool rises = directionOf(steps[index]) == Direction::Up;
            sentences << QString("Step %1 takes the voltage %2, away from its end: %3.")
                             .arg(index + 1)
                             .arg(rises ? "up" : "down",
                                  textsOfNeverReached(steps, index, EndKinds{EndKind::Voltage}));
        }
    }
    return sentences;
}

} // namespace editor
