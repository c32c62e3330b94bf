/*
 * Turns one line of a waveform into a procedure step and compiles it for its place in the ring.
 * compileLevel runs the whole path: stepOfLevel fills the fixed-width text fields,
 * AutoRangeWaveformLevel settles the range "A" and may lower the limit, and the compiler takes the
 * result. A level that is refused with an automatic range, or that still has one once compiled, is
 * compiled again at the full range. The order matters, since the range is worked out from the
 * texts already in the step.
 */
#include "engine/start/waveform/levelstep.h"

#include "engine/start/compiler/step/ranges.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

using namespace records;
using formats::letterOf;
using formats::LevelLine;

// Fills the whole field: short texts are padded with blanks, long ones cut.
void put(std::span<char> field, std::string_view text)
{
    std::ranges::fill(field, ' ');
    std::ranges::copy(text.substr(0, field.size()), field.begin());
    std::ranges::replace(field, ',', '.'); // of decimals
}

// Cutting "1.25E-01" to the field would leave another number.
void putSeconds(std::span<char> field, std::string_view column)
{
    constexpr int decimals = 7;
    const std::string_view number = formats::leadingNumber(column);
    put(field, "::");
    // A plain number is copied as written. One with an exponent is written out first, so
    // "1.25E-01" follows the "::" as 0.1250000.
    if (number.find_first_of("Ee") == number.npos)
        put(field.subspan(2), number);
    else
        platform::setField(field.subspan(2), platform::formatFixed(formats::levelDuration(number), decimals));
}

// Leading zeros are kept, so 7 becomes "007". The number must lie in 0 to 999 to give three
// digits.
void putStepNumber(Text8<3> &field, int number)
{
    field = {char('0' + number / 100), char('0' + number / 10 % 10), char('0' + number % 10)};
}

// Other letters give an empty name, which stepOfLevel turns into current for the mode and into
// blanks for the limit.
std::string_view quantityName(char letter)
{
    switch (letter) {
    case 'I':
        return "Current ";
    case 'V':
        return "Voltage ";
    case 'P':
        return " Power  ";
    case 'R':
        return " Resis  ";
    default:
        return {};
    }
}

void putEnds(StepParam &step, const LevelLine &line, int nextStep)
{
    EndParam &time = step.Ends[0], &own = step.Ends[1];
    put(time.SType, "StepTime");
    put(time.Oper, " + ");
    putSeconds(time.Value, line.Duration);
    putStepNumber(time.Step, nextStep);

    // Starting from the time end keeps the second end filled: without a condition on current or
    // voltage it repeats the first.
    own = time;
    if (const char quantity = letterOf(line.End); quantity == 'I' || quantity == 'V') {
        put(own.SType, quantityName(quantity));
        put(own.Oper, line.Oper.find("<=") != line.Oper.npos ? "<= " : ">= ");
        put(own.Value, line.EndValue);
        // Meeting this end leads to the Finished marker, not on to the next level.
        putStepNumber(own.Step, MarkerStep::Finished);
    }
}

void putReport(StepParam &step, const LevelLine &line, int position)
{
    ReportParam &report = step.Report[0];
    switch (const char kind = letterOf(line.Report)) {
    case 'I':
    case 'V':
        put(report.SType, quantityName(kind));
        return put(report.Value, line.ReportValue);
    case 'T':
        put(report.SType, "StepTime");
        return putSeconds(report.Value, line.ReportValue);
    case 'N':
    case 'X':
    case 'Y':
        // At the borders of a half, N and Y become reports by step time, while X stays "NoIniRec"
        // even there.
        put(report.SType, bordersHalf(position) && kind != 'X' ? "StepTime"
                          : kind == 'N'                        ? " No Rpt "
                                                               : "NoIniRec");
        return putSeconds(report.Value, line.Duration);
    }
}

// `reserve` is the factor by which the current may exceed the estimate.
int finestRangeFor(double current, double reserve, const CdParm &side)
{
    constexpr double noCurrent = 1e-9;
    for (int range = 1; range < fullRangeCode; ++range) {
        // A range carries up to Imax / ratio. With Imax 100, ratio 10 and reserve 1.2, a current
        // of 8 fits (100 / 9.6 is above 10), but 8.5 does not (100 / 10.2 is below).
        const double ratio = rangeRatioOf(side, range);
        const bool isSetUp = ratio > 1;
        if (isSetUp && (current < noCurrent || side.Imax / (current * reserve) > ratio))
            return range;
    }
    return fullRangeCode;
}

int wantedRange(const CompileTarget &target, const StepParam &step, Side side)
{
    constexpr double chargeReserve = 1.2, dischargeReserve = 1.5;
    const auto valueOf = [&](std::span<const char> field) {
        return ParseRateValue(platform::fieldText(field), target.rates);
    };
    // The present voltage is a 16-bit code: 0 stands for minV, 65535 for minV plus the whole span.
    const double voltage = target.channel.minV + target.presentVoltage / 65535.0 * target.voltageSpan();
    switch (LimitModeIndex(step.Mode)) {
    case LimitMode::Current:
        return finestRangeFor(valueOf(step.Value), 1, target.parameters(side));
    case LimitMode::Power: {
        if (voltage == 0)
            return fullRangeCode;
        double current = std::abs(valueOf(step.Value) / voltage);
        // The range must also reach the current that ends the level.
        if (endKindOf(step.Ends[1].SType) == EndKind::Current)
            current = std::max(current, valueOf(step.Ends[1].Value));
        return finestRangeFor(current, side == Side::Charge ? chargeReserve : dischargeReserve,
                              target.parameters(side));
    }
    case LimitMode::Resistance:
        return autoRangeCode;
    default:
        return fullRangeCode;
    }
}

} // namespace

StepParam stepOfLevel(const LevelLine &line, LevelPlace place)
{
    StepParam step{};
    const char type = letterOf(line.Type);
    const std::string_view mode = quantityName(letterOf(line.Mode));
    put(step.SType, type == 'C' ? " Charge " : type == 'D' ? "Dischrge" : "");
    put(step.Mode, mode.empty() ? quantityName('I') : mode);
    put(step.Value, line.Value);
    step.Range = line.Range.empty() ? ' ' : line.Range.front();
    step.Option1 = step.Option2 = 'Y';
    step.Option3 = (type == 'C') == place.Option3 ? 'Y' : 'N';
    put(step.Limit[0].Mode, quantityName(letterOf(line.Limit)));
    put(step.Limit[0].Value, line.LimitValue);
    putEnds(step, line, place.nextStep);
    putReport(step, line, place.position);
    return step;
}

void AutoRangeWaveformLevel(const CompileTarget &target, StepParam &step)
{
    if (step.Range != 'A')
        return;
    const Side side = stepKindOf(step) == StepKind::Discharge ? Side::Discharge : Side::Charge;
    int range = wantedRange(target, step, side);
    // Tested before the automatic code is let through, so on such a board a resistance level gets
    // the full range too.
    if (target.isBoard(0, 4) || !hasRange(target, range))
        range = fullRangeCode;
    if (range == autoRangeCode)
        return;
    step.Range = char('0' + range);

    const CdParm parameters = target.parameters(side);
    const double ratio = range == fullRangeCode ? 1 : rangeRatioOf(parameters, range);
    LimitParam &limit = step.Limit[0];
    // A current limit above what the range carries is lowered to it: with Imax 100 and ratio 10, a
    // limit of 20 becomes 10.
    if (LimitModeIndex(limit.Mode) == LimitMode::Current && ratio > 0
        && ParseRateValue(platform::fieldText(limit.Value), target.rates) > parameters.Imax / ratio)
        platform::setField(limit.Value, platform::formatMask(u".00000000", parameters.Imax / ratio));
}

Refusable<CompiledStep> compileLevel(const CompileTarget &target, const LevelLine &line, LevelPlace place,
                                     u16 endPtr)
{
    StepParam step = stepOfLevel(line, place);
    if (isBlank(step.SType))
        return refusal("A level of the waveform is neither a charge nor a discharge.");
    // Noted before the range is overwritten. A refusal is final if the line itself fixed the
    // range.
    const bool mayChangeRange = rangeCodeOf(step.Range) == autoRangeCode;
    AutoRangeWaveformLevel(target, step);
    const Refusable<CompiledStep> compiled = compileWaveformLevel(target, step, place.position, endPtr);
    // The ring has no room for the set points of four ranges, and a fine range may not reach up to the ends
    // and reports.
    if (compiled ? !(compiled->step.SType & autoRangeBit) : !mayChangeRange)
        return compiled;
    // The first try may have lowered the limit to suit a finer range, which must not carry over to
    // the full one.
    if (!compiled)
        step = stepOfLevel(line, place); // with its own limit
    step.Range = '0' + fullRangeCode;
    return compileWaveformLevel(target, step, place.position, endPtr);
}

} // namespace engine::start
