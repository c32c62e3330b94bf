#include "procedure_editor/dialogs/formulacells.h"

#include "formula_builder/dialog/formulabuilder.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/values/stepformulas.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/dialogs/smb/smbdialogs.h"
#include "records/procedures/rows.h"
#include "records/procedures/stepparam.h"

using formulas::editFormula;
using formulas::FunctionType;

namespace editor {
namespace {

formulas::FormulaRequest requestFor(FunctionType type, const QString &formula, int index)
{
    formulas::FormulaRequest request = formulaRequest(type, formula);
    request.ThisStepNum = index;
    return request;
}

QString initialValueText(float value, ValueMarker marker)
{
    return FittedNumber{.value = value, .marker = marker}.text(TextFor::Cell);
}

// The builder takes only plain numbers, and the text that it was given: "0.5C" stays a C-rate.
void takeInitialValue(const QString &text, float &value, ValueMarker &marker)
{
    if (const std::optional<double> number = StrToFloatAny(text)) {
        value = float(*number);
        marker = plainValue;
    }
}

SmbAddress addressOf(const LimitSlot &limit)
{
    if (limit.LimitAuxSMB != 0)
        return SmbAddress::fromWord(limit.LimitAuxSMB);
    return limit.LimitSValue.isEmpty() ? SmbAddress() : smbVoltAddress(limit.LimitSValue);
}

} // namespace

bool editSetPointFormula(QWidget *parent, TStepInfo &step, int index)
{
    const SetPointFormula stored = SetPointFormula::fromText(step.ModeValue.StringValue);
    auto request = requestFor(FunctionType::SetPoint, stored.formula, index);
    request.modeName = ModeNames(step.StepMode);
    request.initialValue = initialValueText(step.ModeValue.Value, step.ModeParam);
    request.isInOhms = step.StepMode == ModeKind::Resistance;
    if (stored.differentStep >= 1 && stored.differentStep < records::maxProcedureSteps
        && stored.differentStep != index + 1)
        request.differentStep = stored.differentStep;
    const auto edited = editFormula(parent, request);
    if (!edited)
        return false;
    step.ModeValue.StringValue = SetPointFormula{edited->formula, edited->differentStep}.text();
    takeInitialValue(edited->initialValue, step.ModeValue.Value, step.ModeParam);
    step.ErrModeValue.clear();
    return true;
}

bool editLimitFormula(QWidget *parent, LimitSlot &limit, int index)
{
    auto request = requestFor(FunctionType::Limit, limit.LimitSValue, index);
    request.modeName = LimitNames(limit.Limit);
    request.initialValue = initialValueText(limit.LimitValue, limit.LimitParam);
    request.isInOhms = limit.Limit == LimitKind::Resistance;
    QString prefix;
    bool changed = false;
    if (limit.Limit == LimitKind::SmbVolt) {
        SmbAddress address = addressOf(limit);
        changed = editSmbVoltAddress(parent, address);
        prefix = smbVoltPrefix(address);
        request.formula = changed ? limit.LimitSValue.section(u'|', 1) : QString();
        if (changed) {
            limit.LimitAuxSMB = address.word();
            limit.LimitSValue = prefix + request.formula;
        }
    }
    if (const auto edited = editFormula(parent, request)) {
        takeInitialValue(edited->initialValue, limit.LimitValue, limit.LimitParam);
        limit.LimitSValue = prefix + edited->formula;
        changed = true;
    }
    if (changed) {
        limit.LimitParam = std::max(limit.LimitParam, plainValue);
        limit.ErrLimitValue.clear();
    }
    return changed;
}

bool editEndFormula(QWidget *parent, TStepInfo &step, int slot, int index)
{
    EndSlot &end = step.Ends[slot];
    auto request = requestFor(FunctionType::End, end.EndValue.StringValue, index);
    request.countsDischargesDown =
        step.StepType == StepKind::ZodeZaro && QChar::fromLatin1(step.Options.Option3).toUpper() != u'Y';
    const auto edited = editFormula(parent, request);
    if (!edited)
        return false;
    end.EndValue = {.StringValue = edited->formula};
    end.EndParam = platform::trim(edited->formula).isEmpty() ? noValue : plainValue;
    end.ErrEndValue.clear();
    return true;
}

bool editReportFormula(QWidget *parent, ReportKind type, QString &formula, int index)
{
    const auto kind =
        type == ReportKind::SetVariable ? FunctionType::SetVariable : FunctionType::ChamberTemperature;
    const auto edited = editFormula(parent, requestFor(kind, formula, index));
    if (edited)
        formula = edited->formula;
    return edited.has_value();
}

} // namespace editor
