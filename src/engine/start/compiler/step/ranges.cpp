/*
 * Settles in which current range a step runs and by what ratio its full scale shrinks there.
 * chooseRange comes first: it lets system type 4 rewrite the step's range, reads the range code,
 * refuses what the system can't do, resolves an automatic range and derives StepRangeRatio from
 * the result. fitRangeToBoard then forces or refuses what the board can't switch to. Codes 1 to 3
 * are the smaller ranges and 4 is the full one; an automatic range either becomes one of these or
 * stays automatic for the board to choose while the step runs.
 */
#include "engine/start/compiler/step/ranges.h"

#include "engine/start/compiler/step/codes.h"
#include "platform/texts/numbers.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;

constexpr int twoRangeBoard = 2;
constexpr int boardWithoutRange3 = 6;
constexpr int boardWithoutRanges2And3 = 7;
constexpr double largestAutoRangeRatio = 50; // of a dual range board

bool hasOneRange(const CompileTarget &target)
{
    return target.isBoard(0, 4);
}

// Whether the conditions name the step's range; otherwise the board stays in its full range.
bool switchesRange(const StepCompileContext &context)
{
    // Board type 2 names its range only when that is range 1; with code 2 or 3 it stays in the
    // full range, as does a board type in neither list.
    const CompileTarget &target = context.target;
    return target.isBoard(0, 1, 3, 4, 6, 7) || (target.isBoard(twoRangeBoard) && context.RangeCode == 1);
}

bool isPlainCurrentStep(const StepCompileContext &context)
{
    const auto isUnused = [](const LimitParam &limit) {
        return LimitModeIndex(limit.Mode) == LimitMode::None;
    };
    return context.mode() == LimitMode::Current && std::ranges::all_of(context.Step.Limit, isUnused);
}

// Such an end keeps a channel safe: it only comes where something has gone wrong.
bool isGuard(const EndParam &end)
{
    return operatorOf(end) == Operator::AtLeast;
}

// The greatest of the set point and the currents named in ends and reports, or of the two levels
// of a pulse. Reports count even without guards. The first value that can't be parsed turns the
// result into its refusal, and later ones are then skipped.
Refusable<double> largestCurrent(const StepCompileContext &context, bool withGuards = true)
{
    const StepParam &step = context.Step;
    Refusable<double> largest = context.value(step.Value);
    const auto consider = [&](std::span<const char> text) {
        if (largest)
            largest = context.value(text).map([&](double value) { return std::max(value, *largest); });
    };
    const auto considerCurrent = [&](const auto &condition) {
        if (endKindOf(condition.SType) == EndKind::Current)
            consider(condition.Value);
    };
    if (isPulse(context.StepType)) {
        consider(step.Ends[0].Value); // the other level
    } else {
        for (const EndParam &end : step.Ends) {
            if (withGuards || !isGuard(end))
                considerCurrent(end);
        }
        std::ranges::for_each(step.Report, considerCurrent);
    }
    return largest;
}

// A range that nobody has set up since the board had a single one has the scale of the full range: the board
// would draw a small part of the current.
bool isSetUp(const CompileTarget &target, int range)
{
    return target.rangeRatio(range) > 1;
}

float fullScale(const StepCompileContext &context)
{
    using namespace StepKind;
    // A charge goes by the smaller of the two scales, so that the chosen range holds its current
    // in either direction.
    const float charge = context.target.channel.chg.Imax, discharge = context.target.channel.dis.Imax;
    const bool charges = context.is(Charge, PulseCharge, Scan, ChargeFunction, SmbCharge);
    return charges ? std::min(charge, discharge) : discharge;
}

int smallestRangeFor(const StepCompileContext &context, double current)
{
    const CompileTarget &target = context.target;
    const float largest = fullScale(context);
    // Goes upwards and takes the first range that holds the current with room to spare. With a
    // full scale of 100 A and a ratio of 10 for range 1, 9.9 A gets range 1, but 10 A moves on
    // because the comparison is strict. If none fits, the full range is left.
    for (int range = 1; range < fullRangeCode; ++range) {
        const bool offered =
            isPulse(context.StepType) || (target.isSystem(4) ? range == 1 : hasRange(target, range));
        if (offered && isSetUp(target, range) && current < largest / target.rangeRatio(range))
            return range;
    }
    return fullRangeCode;
}

// Only a set current with no more than voltage limits tells how much the step may draw.
Refusable<int> rangeForOwnValue(const StepCompileContext &context)
{
    // A power or resistance limit can't be compared with a range's current, so it leads to the
    // full range just as a mode other than current does.
    const auto isPowerOrSimilar = [](const LimitParam &limit) {
        return !link::isOneOf(LimitModeIndex(limit.Mode), LimitMode::None, LimitMode::Voltage);
    };
    if (context.mode() != LimitMode::Current || std::ranges::any_of(context.Step.Limit, isPowerOrSimilar))
        return fullRangeCode;
    return largestCurrent(context).map([&](double current) { return smallestRangeFor(context, current); });
}

bool mayBoardChoose(const StepCompileContext &context)
{
    using namespace StepKind;
    const CompileTarget &target = context.target;
    if (hasOneRange(target) || !context.is(Charge, Discharge, GsmDischarge, ScanDischarge))
        return true; // or refused later
    // On these boards ranges 2 and 3 don't count. A range that the board has but that isn't set up
    // rules out the board's choice, as the board might switch into it.
    const bool hasOuterOnly = target.isSystem(4) || target.isBoard(twoRangeBoard);
    const auto isSetUpOrLacking = [&](int range) {
        return isSetUp(target, range) || (hasOuterOnly && range != 1) || !hasRange(target, range);
    };
    return isSetUpOrLacking(1) && isSetUpOrLacking(2) && isSetUpOrLacking(3);
}

bool isTooFarApart(const CompileTarget &target)
{
    // A ratio of exactly 50 is still accepted, and boards that aren't dual range are not held to
    // it.
    return target.board.SpecialRange == SpecialRange::Dual && target.rangeRatio(1) > largestAutoRangeRatio;
}

// Whether the range that holds all ends is too coarse for the set point, for the sake of guards alone. Only
// then: the board's table has less room for such steps, and a guard is surer in its own range.
bool isForBoard(const StepCompileContext &context, double largest)
{
    constexpr double smallestShare = 0.01; // of that range
    const Side side = context.is(StepKind::Charge) ? Side::Charge : Side::Discharge;
    if (!context.is(StepKind::Charge, StepKind::Discharge) || !mayBoardChoose(context)
        || isTooFarApart(context.target) || float(largest) > context.target.parameters(side).Imax)
        return false;
    const auto rangeFor = [&](const Refusable<double> &current) {
        return smallestRangeFor(context, current.value_or(0));
    };
    const Refusable<double> setPoint = context.value(context.Step.Value);
    // Take a full scale of 100 A, ratios of 100, 10 and 2 for ranges 1 to 3, and a guard at 60 A.
    // A set point of 0.5 A has range 1 as its own, the guard needs range 4, and 0.5 A is below 1 %
    // of 100 A, so the board chooses. A set point of 5 A is above that 1 A, and the step gets
    // range 4. The last condition makes sure that it is guards, not ordinary ends or reports, that
    // ask for the larger range.
    const int own = rangeFor(setPoint), guarded = rangeFor(largest);
    const double scale =
        fullScale(context) / (guarded == fullRangeCode ? 1 : context.target.rangeRatio(guarded));
    return own < guarded && setPoint.value_or(0) < smallestShare * scale
           && own == rangeFor(largestCurrent(context, false));
}

Refusable<void> resolveAutoRange(StepCompileContext &context)
{
    using namespace StepKind;
    // Must come before the other cases: a step whose value a formula sets gets a fixed range here,
    // at least LeastRange.
    if (context.LeastRange != 0) // the board would go by the first set point
        return rangeForOwnValue(context).map(
            [&](int range) { context.RangeCode = std::max(range, context.LeastRange); });
    if (isPulse(context.StepType) && context.mode() != LimitMode::Current)
        return refusal(AutoRangePulseNeedsCurrent);
    // Pulses leave here with a fixed range, as isForBoard accepts plain charges and discharges
    // only.
    if (isPulse(context.StepType) || isPlainCurrentStep(context))
        return largestCurrent(context).map([&](double current) {
            context.RangeCode =
                isForBoard(context, current) ? autoRangeCode : smallestRangeFor(context, current);
        });
    // With limits or another mode the current isn't known beforehand, so the range stays automatic
    // unless the board may not choose.
    if (!mayBoardChoose(context))
        context.RangeCode = fullRangeCode;
    return firstBroken(
        {{context.is(ExternalCharge, ExternalDischarge, ExternalPower), AutoRangeInExternalStep},
         {context.is(SmbCharge), AutoRangeInFunction}});
}

double stepRangeRatio(const StepCompileContext &context)
{
    // With an automatic range the ratio is 1, and encodeSetpoint works out the codes of the single
    // ranges itself.
    const CompileTarget &target = context.target;
    if (context.AutoRange() || !switchesRange(context))
        return 1;
    // A code scaled to a small range would drive a board that has none at many times the current.
    const bool forced = hasOneRange(target) && target.board.SpecialRange != SpecialRange::HyperSwitching;
    return target.rangeRatio(forced ? fullRangeCode : context.RangeCode);
}

char automaticType4Range(const CompileTarget &target, const StepParam &step, Side side, double voltage)
{
    constexpr double noCurrent = 1e-9;
    // At 0 V the current of a power step can't be worked out, so it gets the full range before the
    // division below.
    const bool isPower = textOf(step.Mode) == " Power  ";
    if (textOf(step.Mode) == "Voltage " || (isPower && voltage == 0))
        return '4';
    if (!isPower && textOf(step.Mode) != "Current ")
        return step.Range;

    const double value = ParseRateValue(platform::fieldText(step.Value), target.rates);
    const double current = isPower ? std::abs(value / voltage) : value;
    const char smallest = isSetUp(target, 1) ? '1' : '4';
    if (current < noCurrent)
        return smallest;
    // With Imax 100 A, R1UsefulPct 100 and a ratio of 10, 32 W at 4 V is 8 A. Charging, 100 / 9.6
    // = 10.4 is above 10 and the small range suffices; discharging, 100 / 12 = 8.3 isn't, and
    // range 4 is taken.
    const double margin = !isPower ? 1 : side == Side::Charge ? 1.2 : 1.5; // for the voltage to move
    const CdParm parameters = target.parameters(side);
    if (parameters.Imax / (margin * current) * parameters.R1UsefulPct / 100 <= target.rangeRatio(1))
        return '4';
    // A discharge by current keeps its automatic range, which resolveAutoRange settles later with
    // the ends in view.
    return isPower || side == Side::Charge ? smallest : step.Range;
}

} // namespace

void ChooseSystemType4Range(const CompileTarget &target, StepParam &step, int leastRange)
{
    constexpr double smallestShare = 0.00015; // of the range's full scale
    if (!target.isSystem(4))
        return;
    // The present voltage is a 16-bit code over the channel's span; it turns power into current
    // and back.
    const double voltage =
        target.channel.minV + double(target.presentVoltage) / largestCode16 * target.voltageSpan();
    const Side side = stepKindOf(step) == StepKind::Charge ? Side::Charge : Side::Discharge;
    // Where range 1 is only partly useful, even a range that was written out is decided anew.
    if (target.parameters(side).R1UsefulPct < 100 || step.Range == '2' || step.Range == '3')
        step.Range = 'A';
    if (rangeCodeOf(step.Range) == autoRangeCode)
        step.Range = leastRange == fullRangeCode ? '4' : automaticType4Range(target, step, side, voltage);

    const bool isFixed = step.Range >= '1' && step.Range <= '4';
    // With Imax 100 A and a ratio of 10, the smallest current is 10 A * 0.00015 = 0.0015 A; for
    // power it is multiplied by the voltage. A ratio of 0 gives infinity, which the test for a
    // finite value below keeps out of the step.
    double smallest = target.parameters(side).Imax
                      / (isFixed ? target.rangeRatio(rangeCodeOf(step.Range)) : 1) * smallestShare;
    if (textOf(step.Mode) == " Power  ")
        smallest *= std::abs(voltage);
    else if (textOf(step.Mode) != "Current ")
        return;
    // A rate that is missing must still be refused, and not pass for a set point of 0.
    const Refusable<double> value = ParseStepValue(platform::fieldText(step.Value), target.rates);
    if (value && std::isfinite(smallest) && std::abs(*value) < smallest)
        platform::setField(step.Value, platform::formatMask(u".0000000", smallest));
}

Refusable<void> chooseRange(StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    // LeastRange has to be set before the call below, which picks range 4 for a function with an
    // automatic range because of it.
    if (isFunction(context.StepType))
        context.LeastRange = fullRangeCode;
    // Rewrites context.Step, so the range code must be read after it.
    ChooseSystemType4Range(target, context.Step, context.LeastRange);
    const bool rests = target.isSystem(0, 6, 7) && context.is(StepKind::Rest, StepKind::SmbRefresh);
    context.RangeCode = rests || target.board.SpecialRange == SpecialRange::HyperSwitching
                            ? 1
                            : rangeCodeOf(context.Step.Range);

    // The ratio comes last, as it depends on the code that resolveAutoRange leaves; after a
    // refusal it isn't set.
    return firstBroken({{target.isSystem(4) && link::isOneOf(context.RangeCode, 2, 3), NoRanges2And3},
                        {target.isSystem(5) && context.RangeCode != fullRangeCode, OnlyRange4},
                        {target.isCombined && isPulse(context.StepType), PulseOnCombinedChannel}})
        .and_then([&] { return context.AutoRange() ? resolveAutoRange(context) : Refusable<void>(); })
        .map([&] { context.StepRangeRatio = stepRangeRatio(context); });
}

Refusable<void> fitRangeToBoard(StepCompileContext &context)
{
    const CompileTarget &target = context.target;
    // Overrides an automatic range too, so the test below then sees the full range. StepRangeRatio
    // stays as chooseRange set it.
    if (hasOneRange(target))
        context.RangeCode = fullRangeCode;
    return refuseIf(context.AutoRange() ? isTooFarApart(target) : !hasRange(target, context.RangeCode),
                    RangeNotOnBoard);
}

int rangeOfFormula(const CompileTarget &target, const StepParam &step)
{
    // Works on a context of its own, so the caller's step isn't rewritten. As LeastRange is the
    // full range, an automatic range that can be resolved comes out as 4.
    StepCompileContext context{.target = target, .Step = step, .LeastRange = fullRangeCode};
    context.StepType = stepKindOf(step);
    // A refusal comes when the step itself is compiled.
    static_cast<void>(chooseRange(context));
    return context.RangeCode;
}

bool hasRange(const CompileTarget &target, int range)
{
    // A dual range board has ranges 1 and 4, a triple one lacks range 2, and board type 6 lacks
    // range 3. Other codes, the automatic one included, count as present.
    const int special = target.board.SpecialRange;
    const bool outerOnly = special == SpecialRange::Dual || target.isBoard(boardWithoutRanges2And3);
    if (range == 2)
        return !outerOnly && special != SpecialRange::Triple;
    if (range == 3)
        return !outerOnly && !target.isBoard(boardWithoutRange3);
    return true;
}

u8 rangeByte(int range)
{
    constexpr std::array<u8, rangeCount + 1> bytes = {0x00, 0x33, 0x22, 0x11, 0x00};
    // The index is the range code; a code outside the table throws instead of reading past it.
    return bytes.at(range);
}

u8 rangeByte(const StepCompileContext &context)
{
    // Uses the same test as stepRangeRatio, so a board that isn't told to switch also gets set
    // points scaled with a ratio of 1.
    return rangeByte(switchesRange(context) ? context.RangeCode : fullRangeCode);
}

} // namespace engine::start
