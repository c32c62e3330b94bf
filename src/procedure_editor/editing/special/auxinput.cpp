/*
 * Turns an end or a report into the labelled boxes of an input form and its texts back into the
 * slot. The two of() functions fill the boxes and remember the unit, firstFault() names the first
 * box that can't be used, and storeIn() writes the result. firstFault() should have found nothing
 * before storeIn() is called, since that puts 0 in place of a number it can't read.
 */
#include "procedure_editor/editing/special/auxinput.h"

#include "platform/texts/numbers.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {
namespace {

constexpr char inputHint[] = "Enter the relative auxiliary input number.";

// The tester's windows number all inputs of a channel through. EndKind and ReportKind name the same kinds.
template<typename Kind>
QString withCounting(const QString &hint, Kind kind)
{
    const char *input = kind == Kind::Thermocouple ? "thermocouple"
                        : kind == Kind::Thermistor ? "thermistor"
                        : kind == Kind::AuxVolt    ? "voltage input"
                        : kind == Kind::Pressure   ? "pressure input"
                                                   : nullptr;
    // Kinds without a counted input keep their hint, so callers needn't ask first.
    return !input
               ? hint
               : hint + QString(" Each kind is counted for itself: 1 is the channel's first %1.").arg(input);
}

// One text for each set of boxes that can be shown, and `value` for the value box alone.
struct Hints {
    QString withInput, withInputAndTime, withTime, value;
};

Hints hintsFor(EndKind type)
{
    const auto ofInput = [](const QString &quantity, const QString &gap, const QString &withTime,
                            const QString &value) {
        return Hints{
            QString("Enter the relative auxiliary input number and a %1 Value.").arg(quantity),
            QString("Enter the relative auxiliary input number,%1a %2 value as Value, and time in minutes.")
                .arg(gap, quantity),
            withTime, value};
    };
    switch (type) {
    case EndKind::Current:
        return {.withTime = "Enter a current value as Value in amps and Time in minutes."};
    case EndKind::Power:
        return {.withTime = "Enter a power value as Value in watts and time in minutes."};
    case EndKind::Voltage:
    case EndKind::AuxVolt:
        return ofInput("voltage", " ", "Enter a voltage value as Value in volts and time in minutes.",
                       "Enter the voltage.");
    case EndKind::Pressure:
        return ofInput("pressure", "  ", {}, "Enter the a pressure value.");
    case EndKind::SmbVal:
        return {.withInput = "Enter the SMB address and Value.",
                .value = "Enter the a SMB value as a 16 bit number.  Use 1, 0 or X for Don't Care (e.g., "
                         "11110000XXXX0000)"};
    default:
        // Voltage and pressure have their own cases above, so the auxiliary ends that get here
        // take the temperature texts.
        if (!auxiliaryEnds.contains(type) && type != EndKind::SmbThermistor)
            return {};
        return ofInput("temperature", "  ", "Enter a temperature as Value in degrees and time in minutes.",
                       "Enter the temperature.");
    }
}

QString unitOf(ValueMarker marker)
{
    // A marker above plainValue is itself the character of the unit; the others have nothing to
    // show.
    return marker > plainValue ? QString(QChar(marker)) : QString();
}

struct Amount {
    std::optional<double> number;
    ValueMarker marker;
};

Amount amountIn(const AuxInput &input)
{
    const QString text = input.boxes[AuxInput::Value].text.trimmed();
    // Just the unit that the slot came with is recognised. If that is "V", then "5.2V" gives 5.2
    // with the marker V, and "5.2" gives 5.2 as a plain value.
    if (input.isPattern || input.unit.isEmpty() || !text.endsWith(input.unit))
        return {StrToFloatAny(text), plainValue};
    return {StrToFloatAny(text.chopped(1)), input.unit.front().unicode()};
}

} // namespace

AuxInput AuxInput::of(const EndSlot &end)
{
    AuxInput input{.valueLabel = "Value",
                   .oper = end.EndOp,
                   .isPattern = end.EndType == EndKind::SmbVal,
                   .unit = unitOf(end.EndParam)};
    // A bit pattern needs the input box as well, for its SMB address.
    const bool hasInput = auxiliaryEnds.contains(end.EndType) || input.isPattern;
    const bool hasTime = derivativeOpers.contains(end.EndOp) && !input.isPattern;
    const Hints hints = hintsFor(end.EndType);
    // An end without an input gets the text with the time whatever its operator is. An auxiliary
    // voltage gets the one with input and time for a derivative operator, otherwise the one with
    // the input.
    input.hint = !hasInput ? hints.withTime : hasTime ? hints.withInputAndTime : hints.withInput;
    if (hasInput && !input.isPattern)
        input.hint = withCounting(input.hint, end.EndType);
    if (hasInput)
        input.boxes[Input] = {true, QString::number(end.EndAuxSMB),
                              input.isPattern ? "Enter the SMB Address"
                                              : withCounting(inputHint, end.EndType)};
    const TValue &value = end.EndValue;
    // The unit is written behind the number because amountIn() looks for it there; without it the
    // value would be stored as a plain one.
    input.boxes[Value] = {true,
                          input.isPattern ? BitsToText(value.BitValue, value.BitMask, portBits)
                                          : numberText(value.Value) + input.unit,
                          hints.value};
    if (hasTime) {
        input.boxes[Time] = {true, numberText(end.EndDtime), "Enter the time in minutes."};
        input.caption = EndOperNames(end.EndOp) + " End Type Condition";
    }
    return input;
}

AuxInput AuxInput::of(const ReportSlot &report)
{
    const bool isPressure = report.RptType == ReportKind::Pressure;
    const QString quantity = isPressure                              ? "pressure"
                             : report.RptType == ReportKind::AuxVolt ? "voltage"
                                                                     : "temperature";
    AuxInput input{
        .caption = QString("Aux %1 report condition").arg(quantity),
        .hint = withCounting(
            QString("Enter the relative auxiliary input number and a %1 value as dX.").arg(quantity),
            report.RptType),
        .valueLabel = "dX",
        .unit = unitOf(report.RptParam)};
    input.boxes[Input] = {true, QString::number(report.RptAux), withCounting(inputHint, report.RptType)};
    input.boxes[Value] = {true, numberText(report.RptValue.Value) + input.unit,
                          QString("Enter the %1 report interval.").arg(isPressure ? "a pressure" : quantity)};
    return input;
}

std::optional<AuxInput::Fault> AuxInput::firstFault() const
{
    const std::optional<qint32> input = platform::parseInt(boxes[Input].text);
    // Auxiliary inputs count from 1, while an SMB address may be 0, and so may the text of a
    // hidden box.
    const int first = boxes[Input].shown && !isPattern ? 1 : 0;
    // The upper bound is that of the 16 bits in the slot: 65536 would be stored as 0, which stands
    // for no input.
    if (!input || *input < first || !std::in_range<quint16>(*input))
        return Fault{Input, QString("The input must be a whole number from %1 to 65535.").arg(first)};
    if (isPattern && !TextToBits(boxes[Value].text, portBits))
        return Fault{Value, "The bit pattern must have 8 characters, each of them 1, 0 or X."};
    if (!isPattern && !amountIn(*this).number)
        return Fault{Value, "The value must be a number, without a unit."};
    // The text is read even if the box is hidden, so it must hold a number then, too; being above
    // 0 is asked of a shown box alone.
    if (const auto minutes = StrToFloatAny(boxes[Time].text);
        !minutes || (boxes[Time].shown && *minutes <= 0))
        return Fault{Time, "The time must be a number of minutes above 0."};
    return {};
}

void AuxInput::storeIn(EndSlot &end) const
{
    const auto [number, marker] = amountIn(*this);
    const auto value = float(number.value_or(0));
    // AboveD1 and BelowD1 decide the sign, whichever was typed: 3 and -3 both become 3 for the
    // first and -3 for the second. Subtracting from 0 keeps a zero from becoming -0, which a plain
    // minus sign would give.
    if (const auto bits = TextToBits(boxes[Value].text, portBits); isPattern && bits)
        end.EndValue = {.BitValue = bits->Value, .BitMask = bits->Mask};
    else if (oper == Oper::AboveD1 || oper == Oper::BelowD1)
        end.EndValue = {.Value = oper == Oper::AboveD1 ? std::abs(value) : 0 - std::abs(value)};
    else
        end.EndValue = {.Value = value};
    end.EndDtime = float(StrToFloatAny(boxes[Time].text).value_or(0));
    end.EndAuxSMB = quint16(platform::parseInt(boxes[Input].text).value_or(0));
    // Uses the input stored just before. An auxiliary end with input 0 counts as having no value,
    // whatever number was typed; other ends keep their marker, since 0 is no missing input for
    // them.
    end.EndParam = end.EndAuxSMB == 0 && auxiliaryEnds.contains(end.EndType) ? noValue : marker;
    end.ErrEndValue.clear();
}

void AuxInput::storeIn(ReportSlot &report) const
{
    const auto [number, marker] = amountIn(*this);
    report.RptValue = {.Value = float(number.value_or(0))};
    report.RptAux = quint16(platform::parseInt(boxes[Input].text).value_or(0));
    // Unlike an end, a report is not asked for its kind here: input 0 leaves it without a value in
    // each case.
    report.RptParam = report.RptAux == 0 ? noValue : marker;
    report.ErrRptValue.clear();
}

} // namespace editor
