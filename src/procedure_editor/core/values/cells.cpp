/*
 * Translates between the grid of the editor and the fields of a step: the text of a cell, its
 * error mark, its tip, and whether it belongs to a pulse. A cell is addressed by column and by row
 * within the step, and rowsOf() tells how many rows a column has, which both the text and the
 * error lookup use as their bounds check. Nothing here changes a step. Pulse steps are the
 * exception to the plain mapping, since their first limit is shown under the mode.
 */
#include "procedure_editor/core/values/cells.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {
namespace {

// How many rows of a step the column fills.
int rowsOf(Column column)
{
    // These range checks depend on the order of the Column enumerators. A column added between
    // Limit and LimitValue, or between EndType and Goto, would take on the row count of that
    // group.
    if (column >= Column::Limit && column <= Column::LimitValue)
        return shownLimits;
    if (column >= Column::EndType && column <= Column::Goto)
        return shownEnds;
    return column == Column::ReportType || column == Column::ReportValue ? reportSlots : 1;
}

QString endTypeText(const EndSlot &end)
{
    // A CAN end goes by the name of its signal, such as SOC. If that is blank, the name of the end
    // type is shown, so the cell of a used slot does not look empty.
    const QString signal = end.EndType == EndKind::Can ? platform::trim(end.EndTypeStr) : QString();
    return signal.isEmpty() ? EndTypeNames(end.EndType) : signal;
}

QString endValueTip(const EndSlot &end)
{
    const bool isVoltage = end.EndType == EndKind::Voltage;
    // Tested first because the operator decides here whatever the end type is; only the example in
    // millivolts is kept for voltage. Ends that match neither this nor the change since the step
    // began get the tip from the table of end types.
    if (end.EndOp == Oper::BelowPeak) {
        const QString fall = "Enter the fall below the highest value since the step began or was resumed";
        return isVoltage ? fall + ", such as 0.01 for 10 mV" : fall;
    }
    if ((isVoltage || end.EndType == EndKind::Current) && Opers{Oper::Plus, Oper::Minus}.contains(end.EndOp))
        return "Enter the change since the step began";
    return rowOf(end.EndType).tip.toString();
}

// A two-level pulse may have formula ends and actions besides what its dialog sets.
bool isOutsidePulse(const TStepInfo &step, Column column, int Row)
{
    // A row beyond the slots is treated as an empty one, which keeps the switch from reading past
    // the arrays.
    const EndSlot end = Row < endSlots ? step.Ends[Row] : EndSlot();
    const ReportKind report = Row < reportSlots ? step.Reports[Row].RptType : ReportKind::None;
    switch (column) {
    case Column::EndType:
        // An empty slot counts as outside so that a formula end can still be chosen there. Its
        // operator and GOTO do not, until the type has been set.
        return end.EndType == EndKind::Function || end.EndType == EndKind::None;
    case Column::EndOp:
    case Column::Goto:
        return end.EndType == EndKind::Function;
    case Column::EndValue:
        return end.EndOp == Oper::Colon;
    case Column::ReportType:
        return pulse::actions.contains(report) || report == ReportKind::None;
    case Column::ReportValue:
        return pulse::actions.contains(report);
    default:
        return false;
    }
}

} // namespace

QString CellText(const TStepInfo &step, int StepNum, int Row, Column column)
{
    const bool isPulse = pulseSteps.contains(step.StepType);
    // Must come before the row check, because Mode and ModeValue have one row and row 1 would be
    // turned away. The Limit columns stay blank for pulse steps, so the limit does not appear
    // twice.
    if (isPulse && Row == 1 && column == Column::Mode)
        return LimitNames(step.Limits[0].Limit);
    if (isPulse && Row == 1 && column == Column::ModeValue)
        return LimitValueText(step, 0);
    if (Row < 0 || Row >= rowsOf(column))
        return {};

    // Read for every column, not just those of the ends, so a step needs at least as many end
    // slots as the longest column has rows.
    const bool hasEnd = step.Ends[Row].EndType != EndKind::None;
    switch (column) {
    case Column::Step:
        // StepNum is an index from 0, while users count steps from 1.
        return QString::number(StepNum + 1);
    case Column::Type:
        return StepTypeNames(step.StepType);
    case Column::Mode:
        return ModeNames(step.StepMode);
    case Column::ModeValue:
        return ModeValueText(step);
    case Column::Limit:
        return isPulse ? QString() : LimitNames(step.Limits[Row].Limit);
    case Column::LimitValue:
        return isPulse ? QString() : LimitValueText(step, Row);
    case Column::EndType:
        return endTypeText(step.Ends[Row]);
    case Column::EndOp:
        return hasEnd ? EndOperNames(step.Ends[Row].EndOp) : QString();
    case Column::EndValue:
        return hasEnd ? EndValueText(step, Row) : QString();
    case Column::Goto:
        return GotoText(step, Row);
    case Column::ReportType:
        return ReportNames(step.Reports[Row].RptType);
    case Column::ReportValue:
        return ReportValueText(step, Row);
    case Column::Options:
        return stepsWithoutOptions.contains(step.StepType) ? QString() : step.Options.text();
    case Column::Note:
        return step.StepNote;
    }
    return {};
}

bool CellHasError(const TStepError &errors, int Row, Column column)
{
    // Also guards the arrays below, which are indexed with Row unchecked.
    if (Row < 0 || Row >= rowsOf(column))
        return false;
    switch (column) {
    case Column::Type:
        return errors.TypeErr;
    case Column::Mode:
        return errors.ModeErr;
    case Column::ModeValue:
        return errors.ModeValueErr;
    case Column::Limit:
        return errors.LimitTypeErr[Row];
    case Column::LimitValue:
        return errors.LimitValueErr[Row];
    case Column::EndType:
        return errors.EndTypeErr[Row];
    case Column::EndOp:
        return errors.EndOpErr[Row];
    case Column::EndValue:
        return errors.EndValueErr[Row];
    case Column::Goto:
        return errors.GotoErr[Row];
    case Column::ReportType:
        return errors.RptTypeErr[Row];
    case Column::ReportValue:
        return errors.RptValueErr[Row];
    // Step, Options and Note carry no error mark.
    default:
        return false;
    }
}

QString stepTypeTip(StepKind type)
{
    switch (type) {
    case StepKind::None:
        return "Type: used to describe the role of the step.";
    case StepKind::Charge:
        return "Charge: Sets the tester channel to SOURCE current";
    case StepKind::Discharge:
        return "Discharge: Sets the tester channel to SINK current";
    case StepKind::Rest:
        return "Rest: Places the tester channel in an Open Circuit State";
    case StepKind::Pause:
        return "Pause: Suspends tester channel requiring user intervention to restart";
    case StepKind::AdvanceCycle:
        return "Advance Cycle: Increments cycle counter by one";
    case StepKind::End:
        return "End will terminate the collection of data and open the test channel's relays. "
               "The last step of all test procedures must be an End step";
    case StepKind::IoOut:
        return bitsTip.toString();
    case StepKind::AcImp:
    case StepKind::AcImpC:
        return "Step used to calculate the 1 kHz impedance of the Device Under Test";
    case StepKind::ChgFunc:
    case StepKind::DisFunc:
    case StepKind::Scan:
        return "Runs in range 4, the largest, unless Options name a smaller one.";
    // Types without a tip give an empty text, which FieldTip() passes on.
    default:
        return {};
    }
}

QString FieldTip(const TStepInfo &step, Column column, int Row)
{
    switch (column) {
    case Column::Step:
        return "Step: the sequential step number with a maximum of 128 steps per procedure.";
    case Column::Type:
        return stepTypeTip(step.StepType);
    case Column::ModeValue:
        return step.StepMode == ModeKind::Bits ? bitsTip.toString() : QString();
    case Column::EndValue:
        // Row is checked here because endValueTip() needs an existing slot; for any other row
        // there is no tip.
        return Row >= 0 && Row < endSlots ? endValueTip(step.Ends[Row]) : QString();
    default:
        return {};
    }
}

// Tells whether a cell belongs to a pulse. Column and Row matter only for a pulse step that is not
// a level of a multi-level one. StepNum must be a valid index, as it is not checked.
bool IsMultiLevelPulse(const Steps &steps, int StepNum, Column column, int Row)
{
    // A neighbour beyond either end of the list counts as no level, so the first and last rows can
    // be asked about without a check of their own.
    const auto isLevel = [&](int index) {
        return index >= 0 && index < std::ssize(steps) && steps[index].MultiLevelPulseStep
               && pulseSteps.contains(steps[index].StepType);
    };
    const TStepInfo &step = steps[StepNum];
    // Do and Loop steps enclose the levels and are judged by the neighbour on the inner side: a Do
    // at index 3 asks step 4, a Loop at index 6 asks step 5.
    if (doSteps.contains(step.StepType))
        return isLevel(StepNum + 1);
    if (loopSteps.contains(step.StepType))
        return isLevel(StepNum - 1);
    // A level belongs to its pulse in every cell. In another pulse step, formula ends and actions
    // are left out, since they may be set outside the dialog.
    return isLevel(StepNum) || (pulseSteps.contains(step.StepType) && !isOutsidePulse(step, column, Row));
}

} // namespace editor
