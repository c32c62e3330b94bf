/*
 * Turns the numbers of a step into text that fits the width of their field, and back into the
 * values which that text says. modeNumber, limitNumber, endNumber and reportNumber gather a
 * FittedNumber from a step; text() writes it and rounded() reads it back. Both take the decimals
 * from fittingDecimals, so a stored value and its text agree. The width binds only outside the NG
 * system and is measured on the file's text, not the cell's.
 */
#include "procedure_editor/core/values/fittednumbers.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

// As many decimals as the longest mask here has, that of a Scan step, so this count leaves every
// mask whole.
constexpr int mostDecimals = 10;

QString withDecimals(QString mask, int decimals)
{
    // "0.0####E+0" cut to two decimals is "0.0#E+0", and to none "0E+0": the point goes with the
    // last decimal while the exponent stays.
    const qsizetype point = mask.indexOf(u'.');
    if (point < 0)
        return mask;
    const qsizetype end = mask.contains(u'E') ? mask.indexOf(u'E') : mask.size();
    const qsizetype cut = decimals == 0 ? point : std::min(point + 1 + decimals, end);
    return mask.remove(cut, end - cut);
}

QString digitsOf(float value, const QString &mask, int decimals, TextFor use)
{
    return numberText(withDecimals(mask.isEmpty() ? FloatFormatFor(value) : mask, decimals), asTyped(value),
                      use);
}

QString textOf(const FittedNumber &number, int decimals, TextFor use)
{
    if (number.isTime) {
        // Leading zeros go only when the time is too long: "01:02:05.5" has ten characters, so a
        // field of eight gets "1:2:5.5".
        const QString time = SecondsToTimeText(number.value, use, std::min(decimals, timeDecimals()));
        return time.size() > number.width ? StripTimeZeros(time) : time;
    }
    const QStringView slash = use == TextFor::Cell ? u" / " : u"/";
    QString text = digitsOf(number.value, number.mask, decimals, use);
    if (number.marker == tildeValue)
        text.prepend(QChar(tildeValue));
    else if (number.marker > plainValue)
        text.append(QChar(number.marker));
    if (number.input)
        text.prepend(slash).prepend(QString::number(*number.input));
    if (number.dtime)
        text.append(slash).append(digitsOf(*number.dtime, {}, decimals, use));
    return text;
}

std::optional<int> fittingDecimals(const FittedNumber &number)
{
    // Starts with the most decimals, so the first text that fits is the most exact one. Nothing
    // comes back when even the whole number is too long.
    for (int decimals = mostDecimals; decimals >= 0; --decimals) {
        if (isNextGeneration() || textOf(number, decimals, TextFor::File).size() <= number.width)
            return decimals;
    }
    return std::nullopt;
}

std::optional<FittedNumber> roundedTo(FittedNumber number, int decimals)
{
    const auto readBack = [&](float value, const QString &mask) {
        return float(StrToFloatAny(digitsOf(value, mask, decimals, TextFor::File)).value_or(0));
    };
    const FittedNumber before = number;
    number.value = number.isTime
                       ? float(TimeTextToSeconds(textOf(number, decimals, TextFor::File)).value_or(0))
                       : readBack(number.value, number.mask);
    if (number.dtime)
        number.dtime = readBack(*number.dtime, {});
    // A time of 0.00001 s reads back as 0 with four decimals. A value lost this way counts as not
    // fitting, while a 0 that was there before passes.
    const bool becameZero =
        (number.value == 0 && before.value != 0) || (number.dtime == 0.f && before.dtime != 0.f);
    return becameZero ? std::nullopt : std::optional(number);
}

bool holdsValue(ValueMarker marker)
{
    return marker != noValue && marker != rejectedValue;
}

} // namespace

QString FittedNumber::text(TextFor use) const
{
    const std::optional<int> decimals = fittingDecimals(*this);
    // A text that would say 0 for another value is given up for the full one, even if that is too
    // long. With all ten decimals the mask is uncut and needs no such test.
    const bool dropsTooMuch = !decimals || (decimals < mostDecimals && !roundedTo(*this, *decimals));
    return textOf(*this, dropsTooMuch ? mostDecimals : *decimals, use);
}

std::optional<FittedNumber> FittedNumber::rounded() const
{
    const std::optional<int> decimals = fittingDecimals(*this);
    return decimals ? roundedTo(*this, *decimals) : std::nullopt;
}

std::optional<FittedNumber> modeNumber(const TStepInfo &step)
{
    // Without a number here the parser keeps the value as it was read, unrounded.
    if (!holdsValue(step.ModeParam) || fileSteps.contains(step.StepType)
        || step.StepMode == ModeKind::FileName || step.StepMode == ModeKind::Bits)
        return std::nullopt;
    FittedNumber number{.value = step.ModeValue.Value, .marker = step.ModeParam};
    if (step.StepMode == ModeKind::PulseCount)
        number.mask = "0";
    else if (step.StepType == StepKind::Scan)
        number.mask = "0.0#########";
    return number;
}

std::optional<FittedNumber> limitNumber(const TStepInfo &step, int slot)
{
    const LimitSlot &limit = step.Limits[slot];
    if (!holdsValue(limit.LimitParam) || step.StepType == StepKind::ZodeZaro
        || step.StepType == StepKind::Amlp)
        return std::nullopt;
    return FittedNumber{.value = limit.LimitValue, .marker = limit.LimitParam};
}

std::optional<FittedNumber> endNumber(const TStepInfo &step, int slot)
{
    const EndSlot &end = step.Ends[slot];
    if (!holdsValue(end.EndParam) || !(timeEnds | wholeNumberEnds | decimalEnds).contains(end.EndType))
        return std::nullopt;
    // A file holds the voltage end of a pulse as a limit.
    const bool asLimit = pulseSteps.contains(step.StepType) && end.EndType == EndKind::Voltage;
    FittedNumber number{.width = asLimit ? shortField : endField,
                        .value = end.EndValue.Value,
                        .marker = end.EndParam,
                        .isTime = timeEnds.contains(end.EndType)};
    if (wholeNumberEnds.contains(end.EndType))
        number.mask = "0";
    if (auxiliaryEnds.contains(end.EndType))
        number.input = end.EndAuxSMB;
    // With other operators dtime stays unset, so a leftover EndDtime is neither written nor
    // counted in the width.
    if (decimalEnds.contains(end.EndType) && derivativeOpers.contains(end.EndOp))
        number.dtime = end.EndDtime;
    return number;
}

std::optional<FittedNumber> reportNumber(const TStepInfo &step, int slot)
{
    const ReportSlot &report = step.Reports[slot];
    const bool isTime = report.RptType == ReportKind::StepTime;
    if (!holdsValue(report.RptParam)
        || !(isTime || (decimalReports | countingReports).contains(report.RptType)))
        return std::nullopt;
    FittedNumber number{.value = report.RptValue.Value, .marker = report.RptParam, .isTime = isTime};
    if (countingReports.contains(report.RptType)) {
        // Cut before the mask is applied, so that 3.7 counts as 3 and not as the 4 that rounding
        // would give.
        number.value = std::trunc(number.value);
        number.mask = "0";
    }
    if (auxiliaryReports.contains(report.RptType))
        number.input = report.RptAux;
    return number;
}

} // namespace editor
