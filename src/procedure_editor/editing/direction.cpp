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

Direction directionOf(StepKind type)
{
    return charges.contains(type)      ? Direction::Up
           : discharges.contains(type) ? Direction::Down
                                       : Direction::None;
}

bool isOpposite(Direction one, Direction other)
{
    return one != Direction::None && other != Direction::None && one != other;
}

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

// The thresholds that the step comes to. By any other the end would be met as the step begins, or never.
Opers opersLeadingTo(const EndSlot &end, const TStepInfo &step)
{
    constexpr Opers rising{Oper::AtLeast}, falling{Oper::AtMost};
    constexpr EndKinds countedDown{EndKind::AmpHour, EndKind::WattHour};
    constexpr StepKinds constant{Charge, ChgFunc};
    const Direction direction = directionOf(step);
    if (voltages.contains(end.EndType))
        return direction == Direction::Up ? rising : direction == Direction::Down ? falling : thresholds;
    if (currents.contains(end.EndType)) {
        if (direction == Direction::None || step.StepType == Scan)
            return rising;
        return constant.contains(step.StepType) && !isVoltageControlled(step) ? Opers() : falling;
    }
    if (countedEnds.contains(end.EndType))
        return countsDown(step) && countedDown.contains(end.EndType) ? falling : rising;
    return step.StepType == Rest && !end.ChanSafetyEnds ? thresholds : rising; // such as a temperature
}

// Of a step whose voltage nothing holds.
Direction presentDirection(const TStepInfo &step)
{
    constexpr StepKinds driven = functionSteps | StepKinds{Charge, Discharge};
    const bool isFree =
        step.StepType == Scan || (driven.contains(step.StepType) && !isVoltageControlled(step));
    return isFree ? directionOf(step) : Direction::None;
}

std::vector<const EndSlot *> safetyEndsFor(const Steps &steps, int index)
{
    std::vector<const EndSlot *> ends;
    for (const EndSlot &end : steps[0].Ends) {
        if (index > 0 && end.ChanSafetyEnds && end.EndType != EndKind::None && end.EndGoto != index)
            ends.push_back(&end);
    }
    return ends;
}

bool stopsTheTest(const Steps &steps, const EndSlot &end)
{
    return !leadsToAStep(end) || steps[end.EndGoto].StepType == End;
}

bool haveWayOn(const Steps &steps, const std::vector<const EndSlot *> &ends)
{
    return std::ranges::any_of(ends, [&](const EndSlot *end) { return !stopsTheTest(steps, *end); });
}

QString textsOfEnds(const Steps &steps, int index, EndKind type)
{
    QStringList texts;
    for (int slot = 0; slot < shownEnds; ++slot) {
        if (steps[index].Ends[slot].EndType == type)
            texts << textOfEnd(steps, index, slot);
    }
    return texts.join(", ");
}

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
        if (!isAway(end))
            return false;
        waits |= !isGuarded || end.EndGoto == index + 1 || !stopsTheTest(steps, end);
    }
    return waits && !haveWayOn(steps, guards);
}

bool waitsForConstantCurrent(const Steps &steps, int index)
{
    constexpr StepKinds constant{Charge, Discharge};
    const TStepInfo &step = steps[index];
    if (!constant.contains(step.StepType) || step.StepMode != ModeKind::Current || isVoltageControlled(step)
        || haveWayOn(steps, safetyEndsFor(steps, index)))
        return false;
    const auto waits = [&](const EndSlot &end) {
        const bool areComparable = end.EndParam == step.ModeParam;
        return end.EndType == EndKind::Current && end.EndOp == Oper::AtMost
               && (!areComparable || end.EndValue.Value < step.ModeValue.Value);
    };
    return step.Ends[0].EndType != EndKind::None && std::ranges::all_of(step.Ends, [&](const EndSlot &end) {
               return end.EndType == EndKind::None || waits(end);
           });
}

} // namespace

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

QString textOfEnd(const Steps &steps, int index, int slot)
{
    QStringList cells;
    for (const Column column : {Column::EndType, Column::EndOp, Column::EndValue})
        cells << shownText(steps, {index, slot, column});
    return u'"' + cells.join(u' ') + u'"';
}

void leaveOtherDirection(TStepInfo &step, TStepError &errors, const TStepInfo &before)
{
    const Direction now = directionOf(step), former = directionOf(before);
    // A rest's voltages are those to which a cell settles.
    const Opers ofOldVoltages = before.StepType == Rest && now != Direction::None ? thresholds | changes
                                : isOpposite(former, now)                         ? changes
                                                                                  : Opers();
    for (int slot = 0; slot < endSlots; ++slot) {
        const EndSlot &end = step.Ends[slot];
        const Opers left = opersLeadingTo(end, before) - opersLeadingTo(end, step);
        if (left.contains(end.EndOp) || (voltages.contains(end.EndType) && ofOldVoltages.contains(end.EndOp)))
            ClearEndOper(step, errors, slot);
    }
    for (int slot = 0; slot < limitSlots && isOpposite(former, now); ++slot) {
        if (step.Limits[slot].Limit == LimitKind::Voltage)
            ClearLimitValue(step, errors, slot);
    }
}

void dropOperOfOtherType(TStepInfo &step, TStepError &errors, int slot)
{
    const EndSlot &end = step.Ends[slot];
    const Opers chosen = rowOf(end.EndType).opers & (thresholds | changes);
    if ((chosen - opersLeadingTo(end, step)).contains(end.EndOp))
        ClearEndOper(step, errors, slot);
}

QStringList unreachedEnds(const Steps &steps)
{
    QStringList sentences;
    for (int index = 0; index <= ProcedureSteps(steps); ++index) {
        if (leadsAway(steps, index)) {
            const bool rises = presentDirection(steps[index]) == Direction::Up;
            sentences << QString("Step %1 takes the voltage %2, away from its end: %3.")
                             .arg(index + 1)
                             .arg(rises ? "up" : "down", textsOfEnds(steps, index, EndKind::Voltage));
        } else if (waitsForConstantCurrent(steps, index)) {
            sentences << QString("The current of step %1 stays the same, and the step ends only once it has "
                                 "fallen: %2.")
                             .arg(index + 1)
                             .arg(textsOfEnds(steps, index, EndKind::Current));
        }
    }
    return sentences;
}

} // namespace editor
