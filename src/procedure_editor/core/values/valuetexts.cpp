#include "procedure_editor/core/values/valuetexts.h"

#include "formats/expression/firstpass.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/values/stepformulas.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/ends.h"

using platform::trim;

namespace editor {
namespace {

// The text of a slot that holds nothing, or what was refused.
std::optional<QString> textWithoutValue(ValueMarker marker, const QString &errorText)
{
    if (marker == noValue)
        return QString();
    return marker == rejectedValue ? std::optional(trim(errorText)) : std::nullopt;
}

QString bitsOf(const TValue &value, int count = portBits)
{
    return BitsToText(value.BitValue, value.BitMask, count);
}

QString withFormula(const TStepInfo &step, const QString &number, const QString &formula)
{
    const bool hasFormula = functionSteps.contains(step.StepType)
                            || (pulseSteps.contains(step.StepType) && !trim(formula).isEmpty());
    return hasFormula ? number + u'|' + formula : number;
}

// The register, and a number or the bits of its high or low byte.
QString smbValueText(const EndSlot &end, TextFor use)
{
    const bool inCell = use == TextFor::Cell;
    const QString address = QString::number(end.EndAuxSMB);
    const QString slash = inCell ? " / " : "/";
    if (end.EndOp != Oper::Equal)
        return address + slash + QString::number(end.EndValue.BitValue);
    return address + (inCell ? " " : "") + QChar(end.EndParam) + slash + bitsOf(end.EndValue);
}

// Auxiliary inputs count from 1: 0 stays when a voltage becomes that of an input. So does the time, when a
// value becomes its change.
bool isValid(ValueMarker marker, QStringView validMarkers, const std::optional<FittedNumber> &number)
{
    return validMarkers.contains(QChar(marker))
           && (!number || (number->input != 0 && number->dtime != 0.f && number->rounded()));
}

// A unit letter stays behind when the type beside it changes: "0.5C" is no voltage.
bool fitsItsType(ValueMarker marker, const TStepInfo &step, const auto &readsAgain)
{
    return marker == plainValue || readsAgain(TStepInfo(step));
}

// The step that was to get the set point has been deleted, and no other may get it in its place.
bool hasLostItsStep(const TStepInfo &step)
{
    return functionSteps.contains(step.StepType)
           && SetPointFormula::fromText(step.ModeValue.StringValue).differentStep
                  == SetPointFormula::deletedStep;
}

bool isCallValid(const TStepInfo &step, const QString &CheckedProcName)
{
    const QString name = calledFileName(step);
    const QString ownName = FileNameForDisplay(CheckedProcName, FileKind::SubRoutine);
    return name.compare(ownName, Qt::CaseInsensitive) != 0
           && platform::fileExists(systemSettings().ProcPath + u'\\' + name + procedureExtension);
}

} // namespace

QString ModeValueText(const TStepInfo &step, TextFor use)
{
    if (const auto text = textWithoutValue(step.ModeParam, step.ErrModeValue))
        return *text;
    if (const auto number = modeNumber(step))
        return withFormula(step, number->text(use), step.ModeValue.StringValue);
    return step.StepMode == ModeKind::Bits ? bitsOf(step.ModeValue) : calledFileName(step);
}

bool isExternal(const TStepInfo &step)
{
    return step.ModeValue.StringValue.contains(formats::externalWord, Qt::CaseInsensitive);
}

QString LimitValueText(const TStepInfo &step, int slot, TextFor use)
{
    const LimitSlot &limit = step.Limits[slot];
    if (const auto text = textWithoutValue(limit.LimitParam, limit.ErrLimitValue))
        return *text;
    const auto number = limitNumber(step, slot);
    if (!number)
        return limit.LimitSValue;
    return isExternal(step) ? number->text(use) : withFormula(step, number->text(use), limit.LimitSValue);
}

QString EndValueText(const TStepInfo &step, int slot, TextFor use)
{
    const EndSlot &end = step.Ends[slot];
    if (const auto text = textWithoutValue(end.EndParam, end.ErrEndValue))
        return *text;
    if (const auto number = endNumber(step, slot))
        return number->text(use);
    switch (rowOf(end.EndType).form) {
    case EndForm::SmbRegister:
        return smbValueText(end, use);
    case EndForm::PortBits:
        return bitsOf(end.EndValue);
    case EndForm::ChamberBits:
        return bitsOf(end.EndValue, chamberOutputBits);
    case EndForm::Text:
    case EndForm::OptionalText:
        return end.EndValue.StringValue;
    default:
        return {};
    }
}

QString ReportValueText(const TStepInfo &step, int slot, TextFor use)
{
    const ReportSlot &report = step.Reports[slot];
    if (reportsWithoutValue.contains(report.RptType))
        return {};
    if (const auto text = textWithoutValue(report.RptParam, report.ErrRptValue))
        return *text;
    if (const auto number = reportNumber(step, slot))
        return number->text(use);
    if (report.RptType == ReportKind::IoIn)
        return bitsOf(report.RptValue);
    return textReports.contains(report.RptType) ? report.RptValue.StringValue : QString();
}

QString GotoText(const TStepInfo &step, int slot)
{
    const EndSlot &end = step.Ends[slot];
    return end.EndGoto == noGoto && trim(end.ErrGoto).isEmpty() ? QString() : GotoFileText(step, slot);
}

QString EndValueFileText(const TStepInfo &step, int slot)
{
    return EndValueText(step, slot, TextFor::File);
}

QString ReportValueFileText(const TStepInfo &step, int slot)
{
    return ReportValueText(step, slot, TextFor::File);
}

QString GotoFileText(const TStepInfo &step, int slot)
{
    const QString refused = trim(step.Ends[slot].ErrGoto);
    return refused.isEmpty() ? QString::asprintf("%03d", step.Ends[slot].EndGoto + 1) : refused;
}

bool IsModeValueValid(const TStepInfo &step, const QString &CheckedProcName)
{
    const auto readsAgain = [](TStepInfo copy) { return ParseModeValue(ModeValueText(copy), copy); };
    if (!isValid(step.ModeParam, u" CPRVcprv~", modeNumber(step))
        || !fitsItsType(step.ModeParam, step, readsAgain) || hasLostItsStep(step))
        return false;
    if (step.StepMode != ModeKind::FileName)
        return true;
    if (step.StepType == StepKind::SubRoutine)
        return isCallValid(step, CheckedProcName);
    const QString path = trim(step.Misc);
    return !path.isEmpty() && (platform::fileNameOf(path) == path || platform::fileExists(path));
}

bool IsLimitValueValid(const TStepInfo &step, int slot)
{
    const auto readsAgain = [slot](TStepInfo copy) {
        return ParseLimitValue(LimitValueText(copy, slot), copy, slot);
    };
    const ValueMarker marker = step.Limits[slot].LimitParam;
    return isValid(marker, u" CPVcpv", limitNumber(step, slot)) && fitsItsType(marker, step, readsAgain);
}

bool IsEndValueValid(const TStepInfo &step, int slot)
{
    const auto readsAgain = [slot](TStepInfo copy) {
        return ParseEndValue(EndValueText(copy, slot), copy, slot);
    };
    const EndSlot &end = step.Ends[slot];
    const bool comesAtOnce = end.EndOp == Oper::BelowPeak && end.EndValue.Value < 0;
    return !comesAtOnce && isValid(end.EndParam, u" CHLPVcpv", endNumber(step, slot))
           && fitsItsType(end.EndParam, step, readsAgain);
}

bool IsReportValueValid(const TStepInfo &step, int slot)
{
    constexpr auto neverZero =
        auxiliaryReports | ReportKinds{ReportKind::StepTime, ReportKind::Current, ReportKind::Voltage};
    const ReportSlot &report = step.Reports[slot];
    const auto readsAgain = [slot](TStepInfo copy) {
        return ParseReportValue(ReportValueText(copy, slot), copy, slot);
    };
    // How short an interval may be depends on the step's type, which may have changed since.
    const bool mayBeTooShort = report.RptType == ReportKind::StepTime;
    return isValid(report.RptParam, u" CPVcpv", reportNumber(step, slot))
           && (mayBeTooShort ? readsAgain(step) : fitsItsType(report.RptParam, step, readsAgain))
           && !(neverZero.contains(report.RptType) && report.RptValue.Value == 0);
}

} // namespace editor
