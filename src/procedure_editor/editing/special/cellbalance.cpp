/*
 * Turns a stored step into dialog texts, checks them and writes them back. The last four fields
 * live in the first four ends: a field's slot is its number minus TimeOut, so endTypes has to keep
 * the order of the Field enum. storeIn doesn't call firstFault, so a caller that wants the ranges
 * kept must ask for faults first.
 */
#include "procedure_editor/editing/special/cellbalance.h"

#include "platform/texts/numbers.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

namespace editor {
namespace {

// Of the fields from TimeOut on.
constexpr std::array endTypes = {EndKind::StepTime, EndKind::SampleTime, EndKind::FinishTime,
                                 EndKind::Tolerance};

// Both bounds count as inside, and a text that gives no number is outside.
bool isWithin(const QString &text, double min, double max)
{
    const std::optional<double> number = StrToFloatAny(text);
    return number && *number >= min && *number <= max;
}

} // namespace

CellBalance CellBalance::of(const TStepInfo &step)
{
    const auto value = [&](Field field) { return step.Ends[field - TimeOut].EndValue.Value; };
    CellBalance balance;
    // A stored count below 1, or one that doesn't fit an int, leaves the default of 8.
    if (step.ModeValue.Value >= 1)
        balance.cells = platform::roundTo<int>(step.ModeValue.Value).value_or(balance.cells);
    // These follow the order of Field. Times and tolerances that were never set get usable
    // defaults here, so that a new step doesn't open with faults.
    balance.texts = {numberText(step.Limits[0].LimitValue),
                     numberText(step.Limits[1].LimitValue),
                     value(TimeOut) == 0 ? "10:00:00" : SecondsToTimeText(value(TimeOut)),
                     value(SampleTime) < 1 ? "00:00:01" : SecondsToTimeText(value(SampleTime)),
                     value(FinishTime) < 1 ? "00:00:30" : SecondsToTimeText(value(FinishTime)),
                     numberText(value(Tolerance) > 0 ? value(Tolerance) : 0.003f)};
    return balance;
}

std::optional<CellBalance::Fault> CellBalance::firstFault() const
{
    if (!isWithin(texts[Voltage], 0, 5))
        return Fault{Voltage, "Illegal voltage"};
    if (!isWithin(texts[Current], 0, 1))
        return Fault{Current, "Illegal current"};
    if (!IsValidTimeText(texts[TimeOut]))
        return Fault{TimeOut, "Illegal time out"};
    if (!IsValidTimeText(texts[SampleTime]))
        return Fault{SampleTime, "Illegal sample time"};
    const double sampleTime = TimeTextToSeconds(texts[SampleTime]).value_or(0);
    if (sampleTime < 1 || sampleTime > 600)
        return Fault{SampleTime, "Sample time must be between 1 second and 10 minutes"};
    if (!IsValidTimeText(texts[FinishTime]))
        return Fault{FinishTime, "Illegal finish time"};
    // With a sample time of 20 seconds, 39 is refused and 40 passes. A finish time that yields no
    // seconds compares as less than any number, so it is refused too.
    if (2 * sampleTime > TimeTextToSeconds(texts[FinishTime]))
        return Fault{SampleTime, "The finish time must at least be twice as long as the sample time"};
    if (!isWithin(texts[Tolerance], 0.0005, 1))
        return Fault{Tolerance, "Illegal tolerance"};
    return {};
}

void CellBalance::storeIn(TStepInfo &step, int index) const
{
    step.StepMode = ModeKind::Cells;
    ParseModeValue(QString::number(cells), step);
    step.Limits[0].Limit = LimitKind::Voltage;
    step.Limits[1].Limit = LimitKind::Current;
    ParseLimitValue(texts[Voltage], step, 0);
    ParseLimitValue(texts[Current], step, 1);
    for (int slot = 0; slot < std::ssize(endTypes); ++slot)
        storeParameter(step, index, slot, endTypes[slot], texts[TimeOut + slot]);
}

void storeParameter(TStepInfo &step, int index, int slot, EndKind type, const QString &text)
{
    // Replaces the whole slot, so nothing of an earlier end remains; an empty text leaves the
    // value at its default.
    step.Ends[slot] = {.EndType = type, .EndOp = Oper::Equal, .EndParam = plainValue, .EndGoto = index + 1};
    if (!text.isEmpty())
        ParseEndValue(text, step, slot);
}

} // namespace editor
