/*
 * Parses what is typed into the mode, limit, end, report and goto cells and stores it in the step.
 * The value parsers trim the text, clear the old value, let a reader chosen by step and slot kind
 * fill in the new one, and round it with fit to what its field can hold. Readers write straight
 * into the step even when they fail, so a refusal wipes the number and leaves the typed text with
 * a marker. Kind, mode and operator must be set before the value is parsed, because they decide
 * how the text is read.
 */
#include "procedure_editor/core/values/valueparsers.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/ends.h"

using platform::trim;

namespace editor {
namespace {

constexpr qsizetype errorTextWidth = 40;

// The value is a multiple of the rate that its letter names. Only the NG system knows more than the C-rate.
QString letters(QStringView rates)
{
    // Off the NG system "CV" shrinks to "C" and "V" to nothing, so a V behind a number then makes
    // it unreadable.
    return isNextGeneration() ? rates.toString() : rates.contains(u'C') ? "C" : "";
}

QString lettersOf(const TStepInfo &step)
{
    switch (step.StepMode) {
    case ModeKind::Current:
    case ModeKind::CurrentHigh:
        return letters(u"C");
    case ModeKind::Voltage:
        return step.StepType == StepKind::Scan ? QString() : letters(u"V");
    case ModeKind::Power:
        return letters(u"P");
    case ModeKind::Resistance:
        return functionSteps.contains(step.StepType) ? QString() : letters(u"R");
    default:
        return {};
    }
}

QString lettersOf(LimitKind limit)
{
    return letters(limit == LimitKind::Current || limit == LimitKind::CurrentLow ? u"C"
                   : limit == LimitKind::Voltage                                 ? u"V"
                   : limit == LimitKind::Power                                   ? u"P"
                   : limit == LimitKind::Resistance                              ? u"R"
                                                                                 : u"");
}

QString lettersOf(ReportKind report)
{
    using enum ReportKind;
    return letters(report == Voltage ? u"V" : report == AuxVolt ? u"CV" : report == WattHour ? u"CP" : u"C");
}

// Each `read` says whether the text was of its form.
bool readNumber(QStringView text, float &value)
{
    const std::optional<double> number = StrToFloatAny(text);
    value = float(number.value_or(0));
    // A number too small for a float, such as 1E-60, would turn into 0 and is refused; a typed 0
    // passes.
    return number && (value != 0 || *number == 0);
}

bool readNumber(QStringView text, const QString &unitLetters, float &value, ValueMarker &marker)
{
    text = text.trimmed();
    // Without a letter the marker stays as the caller set it, plainValue for the parsers below.
    if (!text.isEmpty() && unitLetters.contains(text.back().toUpper())) {
        marker = text.back().unicode();
        text.chop(1);
    }
    return readNumber(text, value);
}

template<typename Target>
bool readInteger(QStringView text, Target &target, int min, int max)
{
    const std::optional<int> number = platform::parseInt(text);
    target = Target(number.value_or(0));
    return number && *number >= min && *number <= max;
}

bool readWord(QStringView text, quint16 &word)
{
    return readInteger(text, word, 0, std::numeric_limits<quint16>::max());
}

bool readTime(QStringView text, float &seconds)
{
    seconds = float(TimeTextToSeconds(text).value_or(0));
    return IsValidTimeText(text);
}

bool readBits(QStringView text, TValue &value, int count = portBits)
{
    const std::optional<BitPattern> bits = TextToBits(text.trimmed(), count);
    value.BitValue = bits ? bits->Value : 0;
    value.BitMask = bits ? bits->Mask : 0;
    return bits.has_value();
}

// What stands before the first separator, and behind it.
std::pair<QStringView, QStringView> split(QStringView text, QChar separator)
{
    const qsizetype at = text.indexOf(separator);
    return at < 0 ? std::pair(text, QStringView()) : std::pair(text.first(at), text.sliced(at + 1));
}

// Leaves the numbers as cell and file will show them.
bool fit(const std::optional<FittedNumber> &number, float &value, float *dtime = nullptr)
{
    // A value without a FittedNumber, such as a bit pattern, has nothing to round and passes.
    if (!number)
        return true;
    // Too long even without decimals, or 0 after shortening: the value stays untouched and the
    // caller refuses the text.
    const std::optional<FittedNumber> rounded = number->rounded();
    if (rounded)
        value = rounded->value;
    if (rounded && rounded->dtime && dtime)
        *dtime = *rounded->dtime;
    return rounded.has_value();
}

bool readModeValue(QStringView text, TStepInfo &step)
{
    constexpr int mostExternalPulses = 500000;
    if (step.StepType == StepKind::ZodeZaro || step.StepMode == ModeKind::FileName) {
        step.Misc = text.toString();
        return true;
    }
    if (step.StepType == StepKind::ExternalPulseCharge)
        return readInteger(text, step.ModeValue.Value, 1, mostExternalPulses);
    if (step.StepMode == ModeKind::Bits)
        return readBits(text, step.ModeValue);
    // The first bar ends the number, later ones belong to the formula: "5|VOLT*2|7" gives 5 and
    // "VOLT*2|7", which SetPointFormula can split at its last bar.
    if ((functionSteps | pulseSteps).contains(step.StepType)) {
        const auto [number, formula] = split(text, u'|');
        step.ModeValue.StringValue = formula.toString();
        text = number;
    }
    if (!text.startsWith(tildeValue) || step.StepType == StepKind::Scan)
        return readNumber(text, lettersOf(step), step.ModeValue.Value, step.ModeParam);
    // The marker field holds one mark, so a number behind a tilde can't have a rate letter as
    // well.
    step.ModeParam = tildeValue;
    return readNumber(text.sliced(1), step.ModeValue.Value);
}

// A level is repeated, and fewer of its repetitions are suppressed.
bool readAmlpCount(QStringView text, TStepInfo &step, int slot)
{
    const LimitSlot &repeats = step.Limits[0];
    LimitSlot &limit = step.Limits[slot];
    // Slot 1 is compared with the count stored in slot 0, so slot 0 must be read first. With 10
    // repeats, up to 9 can be suppressed.
    if (!readInteger(text, limit.LimitValue, 1, std::numeric_limits<int>::max())
        || repeats.Limit != LimitKind::RepeatCount)
        return false;
    return slot == 0
           || (slot == 1 && limit.Limit == LimitKind::SuppressionCount
               && limit.LimitValue < repeats.LimitValue);
}

bool readLimitValue(QStringView text, TStepInfo &step, int slot)
{
    LimitSlot &limit = step.Limits[slot];
    if (step.StepType == StepKind::ZodeZaro || step.StepType == StepKind::Amlp) {
        limit.LimitSValue = text.toString();
        return step.StepType == StepKind::ZodeZaro || readAmlpCount(text, step, slot);
    }
    const auto [number, formula] = split(text, u'|');
    if (!readNumber(number, lettersOf(limit.Limit), limit.LimitValue, limit.LimitParam)
        || !fit(limitNumber(step, slot), limit.LimitValue))
        return false;
    // Without a formula the number stands in for it, should this be or become a function step.
    const bool numberIsFormula = number.size() == text.size() && !pulseSteps.contains(step.StepType);
    // limitNumber has a result here: the step kinds without one returned above, and the marker is
    // plain or a rate letter. Its text is the rounded number, so formula and LimitValue agree.
    limit.LimitSValue = numberIsFormula ? limitNumber(step, slot)->text(TextFor::File) : formula.toString();
    return true;
}

// "9 H / 1X0XXXXX" or "9 / 4200"
bool readSmbValue(QStringView text, EndSlot &end)
{
    auto [address, value] = split(text, u'/');
    // Only Equal takes a bit pattern; with another operator the value is a number from 0 to 65535.
    if (end.EndOp != Oper::Equal)
        return readWord(address, end.EndAuxSMB) && readWord(value, end.EndValue.BitValue);
    address = address.trimmed();
    // "9 H / 1X0XXXXX" gives marker H, address 9, BitValue 1 and BitMask 250, the sum of bits 1
    // and 3 to 7.
    if (!address.isEmpty() && !address.back().isDigit()) {
        end.EndParam = address.back().unicode();
        address.chop(1);
    }
    return readWord(address, end.EndAuxSMB) && readBits(value, end.EndValue);
}

bool readEndNumber(QStringView text, EndSlot &end)
{
    // The input goes first because both parts are set off by a slash: "3 / 0.5C / 60" gives input
    // 3, then dtime 60, and leaves "0.5C" for the number.
    if (auxiliaryEnds.contains(end.EndType)) {
        const auto [input, rest] = split(text, u'/');
        if (!readWord(input, end.EndAuxSMB))
            return false;
        text = rest;
    }
    if (derivativeOpers.contains(end.EndOp) && text.contains(u'/')) {
        const auto [number, dtime] = split(text, u'/');
        if (!readNumber(dtime, end.EndDtime))
            return false;
        text = number;
    }
    if (!readNumber(text, letters(rowOf(end.EndType).rates), end.EndValue.Value, end.EndParam))
        return false;
    // 1.23456 becomes 1.235 before fit sees it, whatever the width would allow.
    if (rowOf(end.EndType).form == EndForm::Thousandths)
        end.EndValue.Value = float(std::nearbyint(asTyped(end.EndValue.Value) * 1000) / 1000);
    return true;
}

bool readEndValue(QStringView text, EndSlot &end)
{
    constexpr int mostLoops = 32767, mostLoopsOnNextGeneration = 65535;
    switch (rowOf(end.EndType).form) {
    case EndForm::Refused:
        return false;
    case EndForm::None:
        // An end without a value accepts an empty cell only; ParseEndValue lets the empty text
        // through for this form.
        return text.isEmpty();
    case EndForm::Time:
        return readTime(text, end.EndValue.Value);
    case EndForm::Count:
        return readInteger(text, end.EndValue.Value, 0,
                           isNextGeneration() ? mostLoopsOnNextGeneration : mostLoops);
    case EndForm::WholeNumber:
    case EndForm::Number:
    case EndForm::Thousandths:
    case EndForm::InputAndNumber:
        return readEndNumber(text, end);
    case EndForm::Text:
    case EndForm::OptionalText:
        end.EndValue.StringValue = text.toString();
        return true;
    case EndForm::PortBits:
        return readBits(text, end.EndValue);
    case EndForm::ChamberBits:
        return readBits(text, end.EndValue, chamberOutputBits);
    case EndForm::SmbRegister:
        return readSmbValue(text, end);
    }
    return false;
}

bool readReportValue(QStringView text, StepKind type, ReportSlot &report)
{
    constexpr float shortestDeviceInterval = 30; // seconds
    float &value = report.RptValue.Value;
    // The minimum of 30 seconds holds for FRA and chamber steps alone, so "0:0:10" is refused
    // there but may pass in other steps.
    if (report.RptType == ReportKind::StepTime)
        return readTime(text, value)
               && (value >= shortestDeviceInterval || !(fraSteps | StepKind::Chamber).contains(type));
    if (report.RptType == ReportKind::IoIn)
        return readBits(text, report.RptValue);
    if (countingReports.contains(report.RptType))
        return readInteger(text, value, 0, std::numeric_limits<int>::max());
    if (textReports.contains(report.RptType)) {
        report.RptValue.StringValue = text.toString();
        return true;
    }
    if (auxiliaryReports.contains(report.RptType)) {
        const auto [input, rest] = split(text, u'/');
        // Without a slash the rest is empty and readNumber refuses it, so the input can't stand
        // alone.
        return readWord(input, report.RptAux)
               && readNumber(rest, lettersOf(report.RptType), value, report.RptParam);
    }
    return decimalReports.contains(report.RptType)
           && readNumber(text, lettersOf(report.RptType), value, report.RptParam);
}

ValueMarker markerAfterRefusal(const QString &text)
{
    // An emptied cell can come here too, as a parser may return false for it; noValue tells it
    // from a wrong text.
    return text.isEmpty() ? noValue : rejectedValue;
}

} // namespace

bool ParseModeValue(QStringView typed, TStepInfo &step)
{
    const QString text = trim(typed);
    // Must come before the read, which picks the reader by StepMode. The mode stays Bits even if
    // the text is refused.
    if (step.StepType == StepKind::IoOut && step.StepMode == ModeKind::None)
        step.StepMode = ModeKind::Bits;
    // Readers write only what they find, so a leftover formula or file name would survive without
    // this reset.
    step.ModeValue = {};
    step.Misc.clear();
    step.ErrModeValue.clear();
    step.ModeParam = plainValue;
    if (!text.isEmpty() && readModeValue(text, step) && fit(modeNumber(step), step.ModeValue.Value))
        return true;
    RefuseModeValue(text, step);
    return false;
}

void RefuseModeValue(const QString &text, TStepInfo &step)
{
    // A formula read from behind the bar survives the refusal; number and bits go. The error text
    // is kept whole, not cut to errorTextWidth.
    step.ModeValue = {.StringValue = step.ModeValue.StringValue};
    step.ModeParam = markerAfterRefusal(text);
    step.ErrModeValue = text;
}

bool ParseLimitValue(QStringView typed, TStepInfo &step, int slot)
{
    // Copied before the slot is reset, because a view into the slot's own error text would not
    // outlive that.
    const QString text = trim(typed);
    LimitSlot &limit = step.Limits[slot];
    // Limit and LimitAuxSMB are not part of the typed text and have to survive; everything else
    // starts from its default.
    limit = {.Limit = limit.Limit, .LimitParam = plainValue, .LimitAuxSMB = limit.LimitAuxSMB};
    if (!text.isEmpty() && readLimitValue(text, step, slot))
        return true;
    RefuseLimitValue(text, step, slot);
    return false;
}

void RefuseLimitValue(const QString &text, TStepInfo &step, int slot)
{
    LimitSlot &limit = step.Limits[slot];
    limit = {.Limit = limit.Limit,
             .ErrLimitValue = text.contains(u'|') ? text : text.left(errorTextWidth), // a formula stays whole
             .LimitParam = markerAfterRefusal(text),
             .LimitAuxSMB = limit.LimitAuxSMB};
}

bool ParseEndValue(QStringView typed, TStepInfo &step, int slot)
{
    // These forms accept an empty text as a value; for the others it ends as a refusal with
    // noValue.
    constexpr EndKinds maybeEmpty = endsOfForm(EndForm::None, EndForm::OptionalText);
    const QString text = trim(typed);
    EndSlot &end = step.Ends[slot];
    end.clearValue();
    end.EndParam = plainValue;
    if ((!text.isEmpty() || maybeEmpty.contains(end.EndType)) && readEndValue(text, end)
        && fit(endNumber(step, slot), end.EndValue.Value, &end.EndDtime))
        return true;
    // A read can fail halfway: for an auxiliary end "3 / x" has already stored input 3.
    end.clearValue();
    end.EndParam = markerAfterRefusal(text);
    end.ErrEndValue = text.left(errorTextWidth);
    return false;
}

bool ParseReportValue(QStringView typed, TStepInfo &step, int slot)
{
    const QString text = trim(typed);
    ReportSlot &report = step.Reports[slot];
    // RptAux is reset as well, since it comes from the typed text.
    report = {.RptType = report.RptType, .RptParam = plainValue};
    if (!text.isEmpty() && readReportValue(text, step.StepType, report)
        && fit(reportNumber(step, slot), report.RptValue.Value))
        return true;
    report = {.RptType = report.RptType,
              .ErrRptValue = text.left(errorTextWidth),
              .RptParam = markerAfterRefusal(text)};
    return false;
}

bool ParseGoto(QStringView typed, TStepInfo &step, int slot, int highestNumber)
{
    EndSlot &end = step.Ends[slot];
    const std::optional<int> number = platform::parseInt(typed);
    // Testing for a negative number first keeps the subtraction from overflowing. Numbers above
    // highestNumber pass only as tray actions.
    const bool accepted = number && *number >= 0 && (*number <= highestNumber || isTrayAction(*number - 1));
    // The target is stored one lower than typed, so 5 leads to 4 and 0 to -1. A refused text
    // leaves the old target in place and only sets ErrGoto.
    if (accepted)
        end.leadTo(*number - 1);
    end.ErrGoto = accepted ? QString() : trim(typed).left(errorTextWidth);
    return accepted;
}

} // namespace editor
