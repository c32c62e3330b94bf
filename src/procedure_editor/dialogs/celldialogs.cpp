#include "procedure_editor/dialogs/celldialogs.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/dialogs/candialogs.h"
#include "procedure_editor/dialogs/formulacells.h"
#include "procedure_editor/dialogs/fra/setupdialog.h"
#include "procedure_editor/dialogs/options.h"
#include "procedure_editor/dialogs/smb/smbdialogs.h"
#include "procedure_editor/dialogs/valuedialogs.h"
#include "procedure_editor/editing/direction.h"
#include "procedure_editor/editing/entries.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/editing/special/stepfiles.h"
#include "procedure_editor/pulses/dialog/pulsedialog.h"
#include "widgets/windows/filedialogs.h"

namespace editor {
namespace {

// For what a dialog shows as a struct of its own.
template<typename Shown, typename Part>
bool editAs(bool (*edit)(QWidget *, Shown &), QWidget *parent, Part &part)
{
    Shown shown = Shown::of(part);
    if (!edit(parent, shown))
        return false;
    shown.storeIn(part);
    return true;
}

template<typename Shown>
void editStepAs(bool (*edit)(QWidget *, Shown &, CellPlace), QWidget *parent, Procedure &procedure,
                CellPlace place)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    Shown shown = Shown::of(step);
    if (!edit(parent, shown, place))
        return;
    shown.storeIn(step, place.step);
    procedure.StepError[place.step] = {};
}

bool editReportText(QWidget *parent, ReportSlot &report, int index)
{
    QString text = report.RptValue.StringValue;
    const bool edited = report.RptType == ReportKind::SendCan  ? editSendCan(parent, text)
                        : report.RptType == ReportKind::SetSmb ? editSetSmb(parent, text)
                        : report.RptType == ReportKind::SetSmbExt
                            ? editSetSmbExt(parent, text)
                            : editReportFormula(parent, report.RptType, text, index);
    if (edited)
        report = {.RptType = report.RptType,
                  .RptValue = {.StringValue = text},
                  .RptParam = platform::trim(text).isEmpty() ? noValue : plainValue};
    return edited;
}

bool editCanLimitsOf(QWidget *parent, LimitSlot &limit)
{
    if (!editCanLimits(parent, limit.LimitSValue))
        return false;
    limit.LimitParam = plainValue;
    limit.ErrLimitValue.clear();
    return true;
}

std::optional<QString> pickStepFile(QWidget *parent, StepKind type)
{
    const StepFilePlace place = placeOfStepFiles(type);
    if (const auto made = platform::makeFolders(place.folder); !made)
        warn(made.error());
    const auto path =
        widgets::chooseFileToOpen(parent, {.title = "Open", .start = place.folder, .filters = place.filters});
    if (!path)
        return {};
    const Result<QString> value = stepFileValue(type, *path);
    if (!value)
        warn(value.error());
    return value ? std::optional(*value) : std::nullopt;
}

// For the dialogs whose outcome is a text that the step's parser reads.
std::optional<QString> askForText(QWidget *parent, Procedure &procedure, CellPlace place, CellEditor editor)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    if (editor == CellEditor::File)
        return pickStepFile(parent, step.StepType);
    if (editor == CellEditor::FraSetup)
        return setUpFra(parent, FRAFileFullName(platform::trim(step.Misc)));
    QString rate = shownText(procedure.StepInfo, place);
    return editScanRate(parent, rate) ? std::optional(rate) : std::nullopt;
}

Result<void> runCanEndDialog(QWidget *parent, Procedure &procedure, CellPlace place)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    CanEnd end = CanEnd::of(step.Ends[place.slot]);
    if (!editCanEnd(parent, end, place.column == Column::EndValue))
        return {};
    end.storeSignalIn(step.Ends[place.slot]);
    return IsValidEntry(procedure, {place.step, place.slot, Column::EndValue}, end.value);
}

bool editOptions(QWidget *parent, TStepInfo &step, TStepError &errors)
{
    const TStepInfo before = step;
    const bool edited = editStepOptions(parent, step);
    leaveOtherDirection(step, errors, before);
    return edited;
}

// The mark of the cell that was changed; null after Cancel.
ErrorMark *editValue(QWidget *parent, TStepInfo &step, TStepError &errors, CellPlace place, CellEditor editor)
{
    const auto [index, slot, column] = place;
    const auto markIf = [](bool edited, ErrorMark &mark) { return edited ? &mark : nullptr; };
    switch (editor) {
    case CellEditor::SetPointFormula:
        return markIf(editSetPointFormula(parent, step, index), errors.ModeValueErr);
    case CellEditor::LimitFormula:
        return markIf(editLimitFormula(parent, step.Limits[slot], index), errors.LimitValueErr[slot]);
    case CellEditor::CanLimits:
        return markIf(editCanLimitsOf(parent, step.Limits[slot]), errors.LimitValueErr[slot]);
    case CellEditor::EndFormula:
        return markIf(editEndFormula(parent, step, slot, index), errors.EndValueErr[slot]);
    case CellEditor::AuxiliaryEnd:
        return markIf(editAs(editAuxInput, parent, step.Ends[slot]), errors.EndValueErr[slot]);
    case CellEditor::SmbEnd:
        return markIf(editAs(editSmbEnd, parent, step.Ends[slot]), errors.EndValueErr[slot]);
    case CellEditor::AuxiliaryReport:
        return markIf(editAs(editAuxInput, parent, step.Reports[slot]), errors.RptValueErr[slot]);
    case CellEditor::ReportText:
        return markIf(editReportText(parent, step.Reports[slot], index), errors.RptValueErr[slot]);
    case CellEditor::Options:
        return markIf(editOptions(parent, step, errors), errors.OptionErr);
    default:
        return nullptr;
    }
}

} // namespace

Result<void> runCellDialog(QWidget *parent, Procedure &procedure, CellPlace place, CellEditor editor)
{
    TStepInfo &step = procedure.StepInfo[place.step];
    TStepError &errors = procedure.StepError[place.step];
    switch (editor) {
    case CellEditor::Pulse:
        editPulse(parent, procedure, place.step, editPulseOptions);
        return {};
    case CellEditor::CellBalance:
        editStepAs(editCellBalance, parent, procedure, place);
        return {};
    case CellEditor::SmbRefresh:
        editStepAs(editSmbRefresh, parent, procedure, place);
        return {};
    case CellEditor::CanEnd:
        return runCanEndDialog(parent, procedure, place);
    case CellEditor::File:
    case CellEditor::FraSetup:
    case CellEditor::ScanRate:
        return IsValidEntry(procedure, place, askForText(parent, procedure, place, editor).value_or(""));
    default:
        if (ErrorMark *mark = editValue(parent, step, errors, place, editor))
            *mark = 0;
        return {};
    }
}

} // namespace editor
