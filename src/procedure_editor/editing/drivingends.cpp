#include "procedure_editor/editing/drivingends.h"

#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/direction.h"

namespace editor {
namespace {

using enum StepKind;

struct DrivingEnd {
    int step, slot, next; // the step that drives the cell on
};

// Their neighbours belong to a level profile too.
bool belongsToPulseOrProfile(const Steps &steps, int index)
{
    constexpr StepKinds pulses = pulseSteps | ExternalPulseCharge, profiles = emlpSteps | Amlp;
    const auto first = steps.begin() + std::max(index - 1, 0);
    const auto last = steps.begin() + std::min(index + 2, int(steps.size()));
    return pulses.contains(steps[index].StepType) || std::any_of(first, last, [&](const TStepInfo &step) {
               return profiles.contains(step.StepType);
           });
}

// The first step on the end's way that does something with the cell. A rest may be meant to let the voltage
// settle, but behind a safety end it only puts off what follows.
int stepFoundBy(const Steps &steps, const EndSlot &end)
{
    constexpr StepKinds preparing = doSteps | StepKinds{AdvanceCycle, EndOnCycle, IoOut, Chamber};
    int index = end.EndGoto;
    for (size_t passed = 0; passed < steps.size(); ++passed) {
        const TStepInfo &step = steps[index];
        if (preparing.contains(step.StepType) && index + 1 < std::ssize(steps))
            ++index;
        else if (end.ChanSafetyEnds && step.StepType == Rest && leadsToAStep(step.Ends[0]))
            index = step.Ends[0].EndGoto;
        else
            break;
    }
    return index;
}

// Those that the step holds, or at which it ends.
std::vector<float> voltagesOf(const TStepInfo &step)
{
    std::vector<float> voltages;
    if (step.StepMode == ModeKind::Voltage && step.StepType != Scan)
        voltages.push_back(step.ModeValue.Value);
    for (const LimitSlot &limit : step.Limits) {
        if (limit.Limit == LimitKind::Voltage && limit.LimitParam != noValue)
            voltages.push_back(limit.LimitValue);
    }
    for (const EndSlot &end : step.Ends) {
        if (end.EndType == EndKind::Voltage && directionOf(end.EndOp) == directionOf(step))
            voltages.push_back(end.EndValue.Value);
    }
    return voltages;
}

// A further stage has a voltage of its own to go to. Step 2, where the test begins, is none: a new safety end
// leads there until its GOTO is changed.
bool isFurtherStage(const TStepInfo &next, const EndSlot &end)
{
    const std::vector<float> voltages = voltagesOf(next);
    if (!end.ChanSafetyEnds)
        return !voltages.empty();
    const bool rises = directionOf(end.EndOp) == Direction::Up;
    return end.EndGoto != 1 && std::ranges::any_of(voltages, [&](float voltage) {
               return rises ? voltage >= end.EndValue.Value : voltage <= end.EndValue.Value;
           });
}

bool drivesOn(const Steps &steps, const DrivingEnd &way)
{
    const EndSlot &end = steps[way.step].Ends[way.slot];
    const Direction direction = directionOf(end.EndOp);
    if (direction == Direction::None || directionOf(steps[way.next]) != direction
        || isFurtherStage(steps[way.next], end))
        return false;
    return end.ChanSafetyEnds
           || (end.EndGoto != way.step + 1 && directionOf(steps[way.step]) == direction
               && !belongsToPulseOrProfile(steps, way.step) && !belongsToPulseOrProfile(steps, way.next));
}

std::vector<DrivingEnd> drivingEnds(const Steps &steps)
{
    std::vector<DrivingEnd> found;
    for (int index = 0; index <= ProcedureSteps(steps); ++index) {
        for (int slot = 0; slot < shownEnds; ++slot) {
            const EndSlot &end = steps[index].Ends[slot];
            if (end.EndType != EndKind::Voltage || !leadsToAStep(end))
                continue;
            if (const DrivingEnd way{index, slot, stepFoundBy(steps, end)}; drivesOn(steps, way))
                found.push_back(way);
        }
    }
    return found;
}

} // namespace

QStringList newDrivingEnds(const Procedure &procedure)
{
    const Steps &steps = procedure.StepInfo, &before = procedure.PrevStepInfo;
    // With errors it was saved unasked.
    const bool isUnasked = procedure.FileName.endsWith(faultyProcedureExtension);
    const std::vector<DrivingEnd> known = isUnasked ? std::vector<DrivingEnd>() : drivingEnds(before);
    QStringList sentences;
    for (const DrivingEnd &way : drivingEnds(steps)) {
        const auto isSame = [&](const DrivingEnd &old) {
            return procedure.PrevStepIds[old.step] == procedure.StepIds[way.step]
                   && procedure.PrevStepIds[old.next] == procedure.StepIds[way.next]
                   && before[old.step].Ends[old.slot].EndOp == steps[way.step].Ends[way.slot].EndOp;
        };
        if (std::ranges::any_of(known, isSame))
            continue;
        const bool rises = directionOf(steps[way.next]) == Direction::Up;
        sentences << QString("The GOTO of %1 in step %2 sends %3 of step %4.")
                         .arg(textOfEnd(steps, way.step, way.slot))
                         .arg(way.step + 1)
                         .arg(rises ? "full cells into the charge" : "empty cells into the discharge")
                         .arg(way.next + 1);
    }
    return sentences;
}

} // namespace editor
