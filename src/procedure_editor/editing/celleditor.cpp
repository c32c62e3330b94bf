/*
 * Decides from a step's type and the contents of its slots how a grid cell is edited, which names
 * its list offers and whether typing may start in it directly. editorFor is the centre: dialogs
 * that take the whole step go first, then a helper for the column decides, and the remaining
 * columns become lists if choicesFor has something to offer. The choices start from the sets
 * allowed by the vocabulary and are narrowed by what the other slots already hold. No function
 * here changes the steps.
 */
#include "procedure_editor/editing/celleditor.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {
namespace {

// No other report can follow one of these, and none of them takes a value.
constexpr ReportKinds soleReports{ReportKind::NoReport, ReportKind::LastOnly, ReportKind::MaxDataRate};

template<typename Code>
QStringList namesOf(CodeSet<Code> codes, QString (*name)(Code))
{
    QStringList names;
    for (const Code code : codes.members())
        names << name(code);
    return names;
}

bool isBetween(Column column, Column first, Column last)
{
    return column >= first && column <= last;
}

QStringList limitChoices(const TStepInfo &step, int slot)
{
    // Limits are filled from the top: slot 1 offers nothing until slot 0 holds a limit.
    if (slot >= shownLimits || step.StepMode == ModeKind::None
        || (slot > 0 && step.Limits[slot - 1].Limit == LimitKind::None))
        return {};
    LimitKinds limits = AllowedLimits(step.StepType, step.StepMode, slot);
    // What another slot holds is taken out, so a limit cannot be chosen twice, while the slot's
    // own limit stays on offer.
    for (int other = 0; other < shownLimits; ++other) {
        if (other != slot)
            limits = limits - step.Limits[other].Limit;
    }
    QStringList names = namesOf(limits, LimitNames);
    // Modes and limits are different code types, so the limit that matches the step's mode is
    // found by its name.
    names.removeAll(ModeNames(step.StepMode));
    return names;
}

// The first match decides: an Amlp step at index 0 of a type6 system gets one end, not two.
int mostEnds(int index, StepKind type)
{
    if (emlpSteps.contains(type) || (index == 0 && systemSettings().SystemType == systems::type6))
        return 1;
    return type == StepKind::Amlp ? 2 : shownEnds;
}

EndKinds endChoices(const TStepInfo &step, int index, int slot)
{
    if (step.StepType == StepKind::None || slot >= mostEnds(index, step.StepType)
        || (slot > 0 && step.Ends[slot - 1].EndType == EndKind::None))
        return {};
    EndKinds ends = AllowedEndTypes(index, step.StepType);
    // A pulse that may have ends is offered only the Function end. The test for an empty set keeps
    // a pulse without allowed ends from gaining one.
    if (pulseSteps.contains(step.StepType) && !ends.empty())
        return {EndKind::Function};
    // Only a chamber step may not use an end type twice. The step type stands in the loop
    // condition, so other steps skip the loop.
    for (int other = 0; step.StepType == StepKind::Chamber && other < endSlots; ++other) {
        if (other != slot)
            ends = ends - step.Ends[other].EndType;
    }
    return ends;
}

ReportKinds reportChoices(const TStepInfo &step, int index, int slot)
{
    if (slot >= reportSlots || (slot > 0 && step.Reports[slot - 1].RptType == ReportKind::None))
        return {};
    ReportKinds reports = AllowedReports(step.StepType);
    if (index == 0)
        reports = reports - ReportKind::NoReport;
    if (pulseSteps.contains(step.StepType))
        reports = reports & ReportKinds{ReportKind::SendEmail, ReportKind::SetEvTemp};
    // The first slot may take whatever is left so far, the sole reports included. All rules below
    // concern the further slots.
    if (slot == 0)
        return reports;
    // Looking at slot 0 is enough, because the lists of the further slots leave the sole reports
    // out.
    if (soleReports.contains(step.Reports[0].RptType) || fraSteps.contains(step.StepType))
        return {};
    if (step.StepType == StepKind::Chamber)
        return reports - soleReports - ReportKind::StepTime;
    // On a formation system only a chamber step gets choices beyond the first slot, since it has
    // returned above.
    return isFormationSystem() ? ReportKinds() : reports - soleReports;
}

CellEditor modeValueEditor(const TStepInfo &step)
{
    if (step.StepMode == ModeKind::None)
        return CellEditor::None;
    // The FRA setup is reached only by a type that is in both sets; an FRA type outside fileSteps
    // would go on to the tests below.
    if (fileSteps.contains(step.StepType))
        return fraSteps.contains(step.StepType) ? CellEditor::FraSetup : CellEditor::File;
    if (functionSteps.contains(step.StepType))
        return CellEditor::SetPointFormula;
    return step.StepType == StepKind::Scan ? CellEditor::ScanRate : CellEditor::Typing;
}

CellEditor limitValueEditor(const TStepInfo &step, const LimitSlot &limit)
{
    if (limit.Limit == LimitKind::None)
        return CellEditor::None;
    // A function step for which isExternal holds goes on to the last line instead, and its limit
    // is edited there like that of other steps.
    if (functionSteps.contains(step.StepType) && !isExternal(step))
        return CellEditor::LimitFormula;
    return step.StepType == StepKind::ZodeZaro ? CellEditor::CanLimits : CellEditor::Typing;
}

// The order of the tests matters. Can and Function ends open their dialogs even while no operator
// is chosen, whereas plain typing needs one. An SmbVal end has its own dialog for three
// comparisons; with another operator that is not a derivative one it is typed.
CellEditor endValueEditor(const EndSlot &end)
{
    if (end.EndType == EndKind::Can)
        return CellEditor::CanEnd;
    if (end.EndType == EndKind::Function)
        return CellEditor::EndFormula;
    if (auxiliaryEnds.contains(end.EndType) || derivativeOpers.contains(end.EndOp))
        return CellEditor::AuxiliaryEnd;
    if (end.EndType == EndKind::SmbVal && Opers{Oper::Equal, Oper::AtLeast, Oper::AtMost}.contains(end.EndOp))
        return CellEditor::SmbEnd;
    return end.EndOp != Oper::None && end.EndType != EndKind::Proceed ? CellEditor::Typing : CellEditor::None;
}

// The goto of a ZodeZaro step is never edited here, that of a pulse only at a Function end. An
// empty end has no goto to edit.
CellEditor gotoEditor(StepKind type, const EndSlot &end)
{
    const bool isFixed =
        type == StepKind::ZodeZaro || (pulseSteps.contains(type) && end.EndType != EndKind::Function);
    return isFixed || end.EndType == EndKind::None ? CellEditor::None : CellEditor::Typing;
}

CellEditor reportValueEditor(ReportKind type)
{
    if (auxiliaryReports.contains(type))
        return CellEditor::AuxiliaryReport;
    if (textReports.contains(type))
        return CellEditor::ReportText;
    return type == ReportKind::None || soleReports.contains(type) ? CellEditor::None : CellEditor::Typing;
}

// The dialogs that take the whole step.
CellEditor stepEditor(const Steps &steps, CellPlace place)
{
    // The tests below begin at the mode column, so the type cell stays a list and the step can
    // still be given another type. A cell balance leaves its report columns to the usual editors,
    // an SMB refresh takes them too.
    const StepKind type = steps[place.step].StepType;
    if (place.column >= Column::Mode && IsMultiLevelPulse(steps, place.step, place.column, place.slot))
        return CellEditor::Pulse;
    if (type == StepKind::CellBalance && isBetween(place.column, Column::Mode, Column::Goto))
        return CellEditor::CellBalance;
    if (type == StepKind::SmbRefresh && isBetween(place.column, Column::Mode, Column::ReportValue))
        return CellEditor::SmbRefresh;
    return CellEditor::None;
}

} // namespace

CellEditor editorFor(const Steps &steps, CellPlace place)
{
    constexpr auto none = CellEditor::None;
    const auto [index, slot, column] = place;
    // This bound also covers the ends, which are indexed below without another test. Limits and
    // reports check their own number of slots.
    if (!place.isInStep() || slot >= shownEnds)
        return none;
    if (const CellEditor whole = stepEditor(steps, place); whole != none)
        return whole;
    const TStepInfo &step = steps[index];
    switch (column) {
    case Column::ModeValue:
        return slot == 0 ? modeValueEditor(step) : none;
    case Column::LimitValue:
        return slot < shownLimits ? limitValueEditor(step, step.Limits[slot]) : none;
    case Column::EndValue:
        return endValueEditor(step.Ends[slot]);
    case Column::Goto:
        return gotoEditor(step.StepType, step.Ends[slot]);
    case Column::ReportValue:
        return slot < reportSlots ? reportValueEditor(step.Reports[slot].RptType) : none;
    case Column::Options:
        return slot == 0 && step.StepType != StepKind::None && !stepsWithoutOptions.contains(step.StepType)
                   ? CellEditor::Options
                   : none;
    case Column::Note:
        return slot == 0 ? CellEditor::Typing : none;
    default:
        // The operator of a Can end is part of its dialog, so its cell opens that instead of a
        // list.
        if (column == Column::EndOp && step.Ends[slot].EndType == EndKind::Can)
            return CellEditor::CanEnd;
        // Having no choices is what locks a cell: a slot below an empty one, or a column that
        // choicesFor does not know, ends up without an editor.
        return choicesFor(steps, place).isEmpty() ? none : CellEditor::List;
    }
}

bool canBeTypedOver(const Steps &steps, CellPlace place)
{
    constexpr ReportKinds messages{ReportKind::SendCan, ReportKind::SetSmb, ReportKind::SetSmbExt};
    constexpr EndKinds chosenForRefresh{EndKind::InitAddress, EndKind::Validate, EndKind::InitI2cOption,
                                        EndKind::PeriodicAddress, EndKind::PeriodicI2cOption};
    const auto [index, slot, column] = place;
    // editorFor gives None for a place outside the steps or their slots, so the cases below can
    // index without checking again.
    switch (editorFor(steps, place)) {
    case CellEditor::None:
    case CellEditor::Pulse:
    case CellEditor::CanLimits:
    case CellEditor::Options:
        return false;
    case CellEditor::CanEnd:
        // The operator cell opens the same dialog, but only the value can be typed over.
        return column == Column::EndValue;
    case CellEditor::LimitFormula: // its register comes first
        return steps[index].Limits[slot].Limit != LimitKind::SmbVolt;
    case CellEditor::ReportText:
        return !messages.contains(steps[index].Reports[slot].RptType);
    case CellEditor::SmbRefresh:
        // Behind the goto each cell can be typed over, before the end type none. In between it
        // depends on the end that the slot holds.
        return column > Column::Goto
               || (column >= Column::EndType && !chosenForRefresh.contains(steps[index].Ends[slot].EndType));
    default:
        return true;
    }
}

// Unlike editorFor, this reads the step at once, so the place must lie in a step and, for the
// operator column, the slot must exist among the ends.
QStringList choicesFor(const Steps &steps, CellPlace place)
{
    const auto [index, slot, column] = place;
    const TStepInfo &step = steps[index];
    switch (column) {
    case Column::Type:
        return slot == 0 ? namesOf(AllowedStepTypes(index, steps), StepTypeNames) : QStringList();
    case Column::Mode:
        return slot == 0 ? namesOf(AllowedModes(step.StepType), ModeNames) : QStringList();
    case Column::Limit:
        return limitChoices(step, slot);
    case Column::EndType:
        return namesOf(endChoices(step, index, slot), EndTypeNames);
    case Column::EndOp:
        if (step.Ends[slot].EndType == EndKind::None)
            return {};
        return namesOf(AllowedEndOpers(steps, index, slot), EndOperNames);
    case Column::ReportType:
        return namesOf(reportChoices(step, index, slot), ReportNames);
    default:
        return {};
    }
}

bool canBeChannelSafety(const Steps &steps, CellPlace place)
{
    return place.step == 0 && isBetween(place.column, Column::EndType, Column::Goto)
           && steps[0].StepType == StepKind::Rest && steps[0].Ends[place.slot].EndType != EndKind::None;
}

// Reports the mark stored in the end; whether an end may bear one is the question of
// canBeChannelSafety.
bool isChannelSafety(const Steps &steps, CellPlace place)
{
    return place.isInStep() && isBetween(place.column, Column::EndType, Column::Goto)
           && steps[place.step].Ends[place.slot].ChanSafetyEnds;
}

} // namespace editor
