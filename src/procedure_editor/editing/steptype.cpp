/*
 * Changes the type of a step and brings its other contents into line. setStepType first makes room
 * for the Rest that some types need, then either brings back a remembered state of the step or
 * sends it through fitToType, which sets options and defaults before it drops what the type
 * doesn't allow. The remembered states are kept in formerTypes under the step's id. They hold only
 * while the list of step ids is the same and the step is still as the last type change left it.
 */
#include "procedure_editor/editing/steptype.h"

#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/direction.h"
#include "procedure_editor/editing/movedgotos.h"
#include "records/devices/chambertypes.h"

namespace editor {
namespace {

using enum StepKind;

constexpr auto levelSteps = emlpSteps | Amlp;
// On these steps optionsFor turns an automatic range into '4'. The set includes levelSteps and is
// itself part of stepsWithDefaultOptions.
constexpr auto fixedRangeSteps = levelSteps | functionSteps | StepKinds{SmbCharge, Scan};
constexpr auto stepsWithDefaultOptions =
    fixedRangeSteps | pulseSteps | StepKinds{Charge, Discharge, Rest, AcImp, AcImpC, ExternalPulseCharge};

bool isAutomatic(char range)
{
    return range == 'A' || range == 'a';
}

// The boards of system type 5 have one range.
StepOptions defaultOptions(StepKind type)
{
    StepOptions options = gridSettings().Options;
    if (systemSettings().SystemType == systems::type5)
        options.StepRange = '4';
    // Of the default ranges this type keeps only '2'; an 'A' or '4' becomes '1'.
    if (type == ExternalPulseCharge && options.StepRange != '2')
        options.StepRange = '1';
    return options;
}

TStepInfo restStep(int index, QStringView duration)
{
    constexpr QStringView oneMinute = u":1:"; // the least that a formation system takes
    TStepInfo step{.StepType = Rest, .Options = defaultOptions(Rest)};
    step.Ends[0] = {.EndType = EndKind::StepTime, .EndOp = Oper::Equal, .EndGoto = index + 1};
    step.Reports[0].RptType = ReportKind::StepTime;
    // The caller's duration counts only outside formation systems, which get one minute for both
    // the end and the report.
    ParseEndValue(isFormationSystem() ? oneMinute : duration, step, 0);
    ParseReportValue(isFormationSystem() ? oneMinute : u"::1", step, 0);
    return step;
}

bool usuallyControlsHumidity()
{
    return records::chamberType(systemSettings().EVtype).humidity == records::ChamberType::Humidity::Usually;
}

void setFirstEnd(TStepInfo &step, TStepError &errors, EndKind type)
{
    // A value survives only if the slot had this type already, so a loop count stays when one loop
    // step becomes another.
    if (step.Ends[0].EndType != type)
        ClearEndValue(step, errors, 0);
    step.Ends[0].EndType = type;
    step.Ends[0].EndTypeStr.clear();
    step.Ends[0].EndOp = Oper::Equal;
}

void setFixedMode(TStepInfo &step, TStepError &errors, ModeKind mode)
{
    // The new mode is in place before the comparison with the old one; the value is cleared only
    // if they differ.
    if (std::exchange(step.StepMode, mode) != mode)
        ClearModeValue(step, errors);
}

void setDefaults(TStepInfo &step, TStepError &errors, int index)
{
    const StepKind type = step.StepType;
    // Types that don't lead on from their first end lose its GOTO. Others keep one that is set,
    // except the three named below, which are led to the next step each time.
    if ((doSteps | StepKinds{Pause, AdvanceCycle, End}).contains(type))
        ClearEndGoto(step, errors, 0);
    else if (step.Ends[0].EndGoto == noGoto || StepKinds{AcImp, AcImpC, ZodeZaro}.contains(type))
        step.Ends[0].leadTo(index + 1);

    if (loopSteps.contains(type))
        setFirstEnd(step, errors, EndKind::LoopCount);
    else if (type == Chamber && !usuallyControlsHumidity())
        setFirstEnd(step, errors, EndKind::DegreesC);
    else if (fileSteps.contains(type))
        setFixedMode(step, errors, ModeKind::FileName);
    else if (type == IoOut)
        setFixedMode(step, errors, ModeKind::Bits);
}

void dropWhatIsNotAllowed(TStepInfo &step, TStepError &errors, int index)
{
    LimitKinds limits = AllowedLimits(step.StepType, step.StepMode, anyLimitSlot);
    // Pulse steps may hold limits that AllowedLimits doesn't name; without this addition the loop
    // below would remove them.
    if (pulseSteps.contains(step.StepType))
        limits |= hiddenLimits;
    else
        step.MultiLevelPulseStep = step.ManPulseMode = false;
    if (!AllowedModes(step.StepType).contains(step.StepMode)) {
        step.StepMode = ModeKind::None;
        ClearModeValue(step, errors);
    }
    // An empty slot is never foreign, so the loop leaves it alone.
    const auto isForeign = []<typename Code>(Code code, CodeSet<Code> allowed) {
        return code != Code::None && !allowed.contains(code);
    };
    // Going down from the last slot keeps the walk right even where a removal moves later slots
    // up.
    for (int slot = endSlots - 1; slot >= 0; --slot) {
        step.Ends[slot].ChanSafetyEnds &= step.StepType == Rest;
        if (slot < limitSlots && isForeign(step.Limits[slot].Limit, limits))
            removeLimit(step, errors, slot);
        if (isForeign(step.Ends[slot].EndType, AllowedEndTypes(index, step.StepType)))
            removeEnd(step, errors, slot);
        if (slot < reportSlots && isForeign(step.Reports[slot].RptType, AllowedReports(step.StepType)))
            removeReport(step, errors, slot);
    }
}

// With what its GOTOs are for, so that they find the "End" again wherever it has moved.
TStepInfo withAims(const Steps &steps, int index)
{
    TStepInfo step = steps[index];
    for (int slot = 0; slot < shownEnds; ++slot) {
        EndSlot &end = step.Ends[slot];
        // An aim that is already recorded stays. Ends that lead to no step, or to an empty row,
        // have no aim to work out.
        if (end.aim == GotoAim::Step || !leadsToAStep(end) || steps[end.EndGoto].StepType == None)
            continue;
        const GotoAim aim = aimOf(steps, index, slot);
        end.aim = aim == GotoAim::Shown ? GotoAim::Step : aim;
    }
    return step;
}

// But for its note, and for GOTOs that have followed the "End": nobody has edited these.
bool isAsLeft(TStepInfo left, const TStepInfo &present)
{
    // The remembered state came in as a copy, so taking over the present note and GOTOs here
    // changes only what is compared.
    left.StepNote = present.StepNote;
    for (int slot = 0; slot < shownEnds; ++slot) {
        const EndSlot &now = present.Ends[slot];
        if (left.Ends[slot].aim == GotoAim::End && (now.aim == GotoAim::End || now.aim == GotoAim::Next))
            left.Ends[slot].EndGoto = now.EndGoto;
    }
    return !StepsDiffer({left}, {present});
}

// The step has its type already, and all else from the one before.
void fitToType(Procedure &procedure, int index, const TStepInfo &before)
{
    TStepInfo &step = procedure.StepInfo[index];
    // For example, a Charge with 'A' that became a Scan got '4' from optionsFor. Going on to
    // Discharge, it takes the default range again instead of staying at '4'.
    const StepKind type = step.StepType;
    // The step may have come to it by its type of a moment ago.
    if (step.Options.StepRange == '4' && fixedRangeSteps.contains(before.StepType)
        && !fixedRangeSteps.contains(type))
        step.Options.StepRange = defaultOptions(type).StepRange;
    // The order matters: the defaults may set a first end or a mode, and only then is everything
    // checked against the new type. The direction and the pulse operator are fitted to what is
    // left.
    step.Options = optionsFor(procedure.StepInfo, index);
    setDefaults(step, procedure.StepError[index], index);
    dropWhatIsNotAllowed(step, procedure.StepError[index], index);
    leaveOtherDirection(step, procedure.StepError[index], before);
    pulse::fitVoltageOper(step);
}

Result<void> putRestAt(Procedure &procedure, int index)
{
    if (index > MaxStepIndex(procedure.StepInfo))
        return failure("There is no room for the Rest step that must follow this step.");
    // A Rest that is there already stays as it is, an empty row is overwritten, and any other step
    // is moved down by an insertion.
    if (procedure.StepInfo[index].StepType == Rest)
        return {};
    if (procedure.StepInfo[index].StepType != None) {
        if (const auto inserted = InsertStepAt(index, procedure); !inserted)
            return inserted;
    }
    procedure.StepInfo[index] = restStep(index, u"::5");
    procedure.StepError[index] = {};
    return {};
}

} // namespace

StepOptions optionsFor(const Steps &steps, int index)
{
    const StepKind type = steps[index].StepType;
    if (!stepsWithDefaultOptions.contains(type))
        return {};
    StepOptions options = steps[index].Options;
    // Zero or a blank means that no range has been chosen yet. A level step then takes over all
    // options of the step before it, not just the range, unless that step is on 'A'.
    if (options.StepRange <= ' ') {
        options = defaultOptions(type);
        if (levelSteps.contains(type) && index > 0 && steps[index - 1].Options.StepRange != 'A')
            options = steps[index - 1].Options;
    }
    if (fixedRangeSteps.contains(type) && isAutomatic(options.StepRange))
        options.StepRange = '4';
    // Option4 is cleared outside next-generation systems, whatever the step held.
    if (!isNextGeneration())
        options.Option4 = 0;
    else if (type == Amlp)
        options.Option4 = 'N';
    return options;
}

Procedure newProcedure()
{
    Procedure procedure;
    if (gridSettings().StartWithRest)
        procedure.StepInfo[0] = restStep(0, systemSettings().SystemType == systems::type6 ? u"::10" : u"::5");
    procedure.UpdatePrevStepInfo();
    return procedure;
}

Result<void> setStepType(Procedure &procedure, int index, StepKind type)
{
    // Taken before the type changes, since the aims have to be those of the step as it was.
    TStepInfo before = withAims(procedure.StepInfo, index);
    // The type must be set before the check for room, because the number of steps that fit depends
    // on whether the procedure has a waveform.
    procedure.StepInfo[index].StepType = type;
    if (type == SubRoutine || type == ZodeZaro) {
        const auto room =
            checkAllStepsFit(procedure.StepInfo).and_then([&] { return putRestAt(procedure, index + 1); });
        if (!room) {
            procedure.StepInfo[index].StepType = before.StepType;
            return room;
        }
    }
    TStepInfo &step = procedure.StepInfo[index];
    TStepError &errors = procedure.StepError[index];
    // The state remembered from before then leads to the right steps when it is brought back
    // later.
    for (int slot = 0; slot < endSlots; ++slot) // which that rest may have moved
        before.Ends[slot].EndGoto = step.Ends[slot].EndGoto;

    FormerTypes &former = procedure.formerTypes[procedure.StepIds[index]];
    // The ids have to be compared first: a new entry has no steps yet, and back() needs at least
    // one. If either test fails, the history starts again with the step as it was before this
    // change.
    if (former.StepIds != procedure.StepIds || !isAsLeft(former.steps.back().first, before))
        former = {procedure.StepIds, {{before, errors}}};
    const auto typeOf = [](const auto &each) { return each.first.StepType; };
    if (const auto old = std::ranges::find(former.steps, type, typeOf); old != former.steps.end()) {
        // Notes don't count as edits in isAsLeft, so the remembered one may be out of date and the
        // present one replaces it.
        old->first.StepNote = step.StepNote;
        std::tie(step, errors) = *old;
        // The state is added again below, which keeps one entry for each type and the present one
        // last. Charge to Rest gives {Charge, Rest}; going back to Charge gives {Rest, Charge}.
        former.steps.erase(old);
    } else {
        fitToType(procedure, index, before);
    }
    former.steps.emplace_back(withAims(procedure.StepInfo, index), errors);
    return {};
}

Result<void> checkAllStepsFit(const Steps &steps)
{
    // MaxStepIndex counts from 0, so 124 means 125 steps. Only filled rows beyond that are a
    // problem; empty ones don't count.
    const int most = MaxStepIndex(steps) + 1;
    if (std::all_of(steps.begin() + most, steps.end(),
                    [](const auto &step) { return step.StepType == None; }))
        return {};
    return failure(
        QString("A procedure with a waveform holds at most %1 steps. Delete some steps first.").arg(most));
}

} // namespace editor
