/*
 * Encodes the pulse of a step into the record of its first end. readPulse gathers the low level,
 * on-time, period and report counts from the values of five ends, chooseTiming picks the unit in
 * which the board counts the on-time, and the encoders write timing and levels into the record's
 * work area. Boards 3 and 4 take another path, where the value is the duration of one level.
 * ModeKind decides how levels are encoded and is cleared at the end, so whatever needs it must run
 * before. lacksInterval repeats the reading and the choice without writing anything.
 */
#include "engine/start/compiler/conditions/pulse.h"

#include "engine/start/compiler/step/codes.h"
#include "platform/texts/numbers.h"

namespace engine::start {
namespace {

using namespace records;
using namespace CompileEvent;
using std::nearbyint;

// The order matters. onBoard compares with Milliseconds, encodeTiming writes the number into the
// record, and a procedure may choose a timing by its place, counted from 1.
enum class Timing {
    Ticks,
    Milliseconds,      // the on-time in fifths of a channel's share of the tick
    CountsFromSeconds, // the on-time in counts of a 5 MHz clock
    CountsFromMicroseconds,
};

// readPulse fills this by position, so the order of the fields must match its list.
struct Pulse {
    double lowLevel = 0;
    double onTime = 0; // seconds, or microseconds in a pulse without a period
    double period = 0; // seconds
    double reports = 0;
    double pulsesPerReport = 0;
    bool hasFixedTiming = false;
};

Refusable<Pulse> readPulse(const StepCompileContext &context)
{
    const auto &ends = context.Step.Ends;
    // The counts go into 16-bit words later, where lowWord would cut off the excess without a
    // refusal.
    if (numberIn(ends[3].Value) > largestCode16)
        return refusal(TooManyPulseReports);
    if (numberIn(ends[4].Value) > largestCode16)
        return refusal(TooManyPulsesPerReport);

    std::array<double, 5> values{};
    for (std::size_t index = 0; index < values.size(); ++index) {
        const Refusable<double> value = context.value(ends[index].Value);
        if (!value)
            return tl::unexpected(value.error());
        values[index] = *value;
    }
    // Rounding to eight decimals removes the noise of a computed on-time. The fixed timing is
    // recognized by its exact text, so the same number written differently doesn't select it.
    return Pulse{values[0], nearbyint(values[1] * 1e8) / 1e8,
                 values[2], values[3],
                 values[4], platform::trimmedText(ends[1].Value) == u".00000055"};
}

// The time in which the board serves all its channels once.
double roundMs(const CompileTarget &target)
{
    // Four channels with a minorTic of 2500 give 4 * 2500 / 1000 = 10 ms.
    return target.TickGroup() * target.board.minorTic / 1000.0;
}

// 0 for a board whose speed is not known.
double boardSpeedMs(const CompileTarget &target)
{
    // Eight channels on these types have a much longer unit: a minorTic of 1250 gives 1.25 * 32 =
    // 40 ms on type 3 and 320 ms on types 1 and 2, against 10 ms on other types.
    if (target.TickGroup() == 8 && target.isSystem(1, 2, 3))
        return nearbyint(target.board.minorTic / 1000.0 * (target.isSystem(3) ? 32 : 256));
    return link::isOneOf(target.TickGroup(), 1, 2, 3, 4, 8) ? RoundTo2Decimals(roundMs(target)) : 0;
}

// The tolerance applies to the quotient, not to the time. A time of 0 is a multiple too, so a
// pulse without a period passes. `unit` must not be 0.
bool isMultiple(double time, double unit)
{
    return std::abs(nearbyint(time / unit) - time / unit) <= 0.000001;
}

// Ticks suit both sorts of board and pass unchanged.
Refusable<Timing> onBoard(const CompileTarget &target, Timing timing)
{
    const bool doesMilliseconds = target.board.SWFlags & 1; // and then nothing shorter
    if (timing == Timing::Milliseconds && !doesMilliseconds)
        return refusal(NoMillisecondPulses);
    if (timing > Timing::Milliseconds && doesMilliseconds)
        return refusal(NoMicrosecondPulses);
    return timing;
}

// Takes the coarsest unit that fits. With a speed of 10000 us and four channels, an on-time of
// 0.02 s is two whole rounds and runs in Ticks; 0.005 s is at least a channel's share of 0.0025 s
// and runs in Milliseconds; 0.001 s lies below the share and runs in CountsFromSeconds. 0.015 s is
// neither a whole number of rounds nor shorter than one, and is refused.
Refusable<Timing> timingByOnTime(const StepCompileContext &context, const Pulse &pulse, double speedUs)
{
    constexpr double shortestSeconds = 0.0001;
    const CompileTarget &target = context.target;
    const double onTime = pulse.onTime;
    // Without a period the on-time is in microseconds, and the period stands in the value of the
    // second report.
    if (pulse.period == 0 && onTime >= 100 && onTime <= 2000) {
        return context.value(context.Step.Report[1].Value)
            .and_then([&](double periodUs) -> Refusable<Timing> {
                if (isMultiple(periodUs, speedUs))
                    return Timing::CountsFromMicroseconds;
                return refusal(target.board.SWFlags & 1 ? NoMicrosecondPulses : PulsePeriodOffTick);
            });
    }
    const double onTimeUs = nearbyint(onTime * 1e6);
    // The first test keeps out an on-time of 0, whose remainder is 0 as well.
    if (onTimeUs >= nearbyint(speedUs) && std::fmod(onTimeUs, nearbyint(speedUs)) == 0)
        return Timing::Ticks;
    if (onTime < shortestSeconds)
        return refusal(PulseOnTimeInvalid);
    if (onTime < speedUs / 1e6 / target.TickGroup())
        return onBoard(target, Timing::CountsFromSeconds);
    return onBoard(target, Timing::Milliseconds).and_then([&](Timing timing) {
        return refuseIf(onTime * 1000 > speedUs / 1000, PulseLongerThanTick).map([&] { return timing; });
    });
}

// Settles the timing by precedence: the fixed timing, then whole units on system types 1 to 3,
// then the procedure's own choice, then the on-time. It may change the period, so encodeTiming
// must get the same Pulse afterwards.
Refusable<Timing> chooseTiming(const StepCompileContext &context, Pulse &pulse)
{
    constexpr double explicitTiming = 999;
    const CompileTarget &target = context.target;
    const double speedMs = boardSpeedMs(target);
    if (speedMs == 0)
        return refusal("Pulses need a board with 1, 2, 3, 4 or 8 channels.");
    if (std::abs(std::abs(speedMs - pulse.period) - 0.01) < 0.00001)
        pulse.period += pulse.period < speedMs ? 0.01 : -0.01;
    // Both sides are in microseconds: a period of 0.02 s on a board with 10 ms is 20000 / 10000 =
    // 2 units.
    if (!isMultiple(pulse.period * 1e6, speedMs * 1000))
        return refusal(PulsePeriodOffTick);

    if (pulse.hasFixedTiming)
        return Timing::CountsFromMicroseconds;
    if (target.isSystem(1, 2, 3))
        return refuseIf(std::fmod(nearbyint(pulse.onTime * 1000), nearbyint(speedMs)) != 0,
                        PulseOnTimeOffTick)
            .map([] { return Timing::Ticks; });
    const double chosen = numberIn(context.Step.Report[0].Value);
    // 999 in the fourth report marks the number in the first as a choice: 2 there means
    // Milliseconds. The board must still support it.
    if (numberIn(context.Step.Report[3].Value) == explicitTiming && link::isOneOf(chosen, 1, 2, 3, 4))
        return onBoard(target, Timing(int(chosen) - 1));
    return timingByOnTime(context, pulse, speedMs * 1000);
}

// Decides between encodeLowCurrent and encodeWideLevels: for a given mode one of them writes the
// low level and the other does nothing.
bool hasCurrentLevels(const StepCompileContext &context)
{
    return context.ModeKind != LimitMode::Power && context.ModeKind != LimitMode::Resistance;
}

double fullScaleOf(const StepCompileContext &context)
{
    return context.fullScale(context.is(StepKind::PulseDischarge) ? Side::Discharge : Side::Charge);
}

Refusable<void> encodeLowCurrent(const StepCompileContext &context, double current, dlERParam &Er)
{
    if (!hasCurrentLevels(context))
        return {};
    if (current < 0)
        return negative("current", EndCurrent);
    return CurrentToCode(context, current, fullScaleOf(context)).map([&](u16 code) {
        Er.WorkArea[PulseWord::LowCurrent] = code;
    });
}

// Keeps the low 16 bits without a refusal: 70000 becomes 4464, and what can't be rounded becomes
// 0. Ranges must be checked before.
u16 lowWord(double value)
{
    return u16(platform::roundTo(value).value_or(0));
}

// So does the board with the pulses of an interval.
bool countsFromZero(const CompileTarget &target, Timing timing)
{
    return timing == Timing::Milliseconds || (timing == Timing::Ticks && !target.isSystem(1, 2, 3));
}

// The on-time as a share of the board's round.
u16 PulseOnTimeWord(const CompileTarget &target, Timing timing, double onTime)
{
    const double seconds = timing == Timing::CountsFromMicroseconds ? onTime * 0.000001 : onTime;
    // With a round of 10 ms, an on-time of 0.001 s is a tenth of it: 6553.5, stored as 6554. In
    // Milliseconds a quarter of the share is stored, here 1638.
    const double share = seconds / (roundMs(target) * 0.001) * largestCode16;
    return lowWord(timing == Timing::Milliseconds ? share / 4 : share);
}

double onTimeCount(const StepCompileContext &context, const Pulse &pulse, Timing timing)
{
    constexpr double countsPerSecond = 5000000, leadCounts = 200, fixedCounts = 2550;
    const double tick = context.TickLength;
    // Examples at a TickLength of 1 with four channels: 0.05 s is 5 Ticks; 0.005 s in Milliseconds
    // is 0.005 / 0.0005 = 10; 0.001 s in CountsFromSeconds is 5000 - 200 = 4800. The shortest
    // on-time allowed there, 0.0001 s, still leaves 300 after the lead is taken off.
    switch (timing) {
    case Timing::Ticks:
        return pulse.onTime * 100 / tick;
    case Timing::Milliseconds:
        return pulse.onTime / (tick / 100 / (context.target.TickGroup() * 5));
    case Timing::CountsFromSeconds:
        return pulse.onTime * countsPerSecond - leadCounts;
    default:
        return pulse.hasFixedTiming ? fixedCounts : pulse.onTime / 1e6 * countsPerSecond - leadCounts;
    }
}

Refusable<void> encodeTiming(const StepCompileContext &context, const Pulse &pulse, Timing timing,
                             dlERParam &Er)
{
    constexpr int longestOffTime = 32000; // ticks
    const CompileTarget &target = context.target;
    const bool isFast = timing != Timing::Ticks;
    const double onTime = onTimeCount(context, pulse, timing);
    const double periodTicks = pulse.period * 100 / context.TickLength;
    // For Ticks this is the rest of the period: 10 ticks with 5 on leave 5 off. The faster timings
    // store the whole period, since their on-time isn't counted in ticks, or just 1 when the
    // on-time came in microseconds.
    const double offTime =
        timing == Timing::CountsFromMicroseconds ? 1 : nearbyint(isFast ? periodTicks : periodTicks - onTime);
    const bool combinedRanges = link::isOneOf(target.board.SpecialRange, SpecialRange::Dual,
                                              SpecialRange::Triple, SpecialRange::OtherCombined);
    // The tests come before the first write, so a refusal leaves the timing words untouched. An
    // on-time longer than the period shows up as a negative off-time, and a count below 0 or above
    // 65535 fails the conversion to u16.
    return firstBroken({{isFast && combinedRanges, FastPulseOnCombinedRanges},
                        {isFast && context.ModeKind == LimitMode::Resistance, FastResistancePulse},
                        {offTime > longestOffTime, PulsePeriodTooLong},
                        {isFast && (target.ext.mode & (ExternalMode::Charger | ExternalMode::Load)),
                         PulseOnExternalChannel},
                        {offTime < 0 || !platform::roundTo<u16>(onTime), PulseOnTimeInvalid}})
        .map([&] {
            // Both timings in counts look the same to the board, so CountsFromMicroseconds is
            // stored as CountsFromSeconds.
            Er.Oper = u8(std::min(timing, Timing::CountsFromSeconds));
            Er.WorkArea[PulseWord::OnTime] = lowWord(onTime);
            Er.WorkArea[PulseWord::OffTime] = lowWord(offTime);
            Er.WorkArea[PulseWord::Reports] = lowWord(pulse.reports);
            // Where counting starts at 0, 10 pulses are stored as 9. A 0 would wrap round to
            // 65535; lacksInterval finds that case.
            Er.WorkArea[PulseWord::PulsesPerReport] =
                u16(lowWord(pulse.pulsesPerReport) - countsFromZero(target, timing));
            if (isFast)
                Er.WorkArea[PulseWord::OnTimeShare] = PulseOnTimeWord(target, timing, pulse.onTime);
        });
}

// In power and resistance mode the record carries both levels.
Refusable<void> encodeWideLevels(const StepCompileContext &context, double lowLevel, dlERParam &Er)
{
    if (hasCurrentLevels(context))
        return {};
    // Both levels are scaled alike, by the full scale of the side on which the pulse runs.
    const PowerScale scale = powerScaleOf(context.target, fullScaleOf(context));
    const auto resistanceCode = [&](double resistance) { return ResistanceToCode(resistance, scale); };
    const bool isPower = context.ModeKind == LimitMode::Power;
    if (isPower && lowLevel < 0 && !context.isComputed())
        return negative("power", EndPower);
    // The high power is taken from PLim, already as a code, so the step's limit must be set before
    // its ends are compiled. A high resistance is converted here from the step's value.
    return (isPower ? u32(context.StepAlg.PLim) : context.value(context.Step.Value).and_then(resistanceCode))
        .and_then([&](u32 high) {
            // The 32-bit code is split over two fields: 0x00012345 puts 0x2345 in the first and
            // 0x0001 in the second.
            Er.extPos_loopCnt = u16(high);
            Er.pwrIon = u16(high >> 16);
            return isPower ? PowerToCode(context, lowLevel, scale) : resistanceCode(lowLevel);
        })
        .map([&](u32 low) {
            Er.WorkArea[PulseWord::LowLevelLow] = u16(low);
            Er.WorkArea[PulseWord::LowLevelHigh] = u16(low >> 16);
        });
}

Refusable<void> encodeLevelTime(const StepCompileContext &context, double milliseconds, dlERParam &Er)
{
    constexpr int wholeTicksWord = 2, tickFractionWord = 3;
    // 2500 counts a millisecond, so a word holds about 26.2 ms; a longer level is refused.
    const std::optional<u16> counts = platform::roundTo<u16>(milliseconds / 0.0002 / 2);
    if (!counts)
        return refusal(PulseOnTimeInvalid);
    double ticks = 0;
    // The same time in ticks of TickLength * 10 ms: 12.5 ms at a TickLength of 1 is 1.25 ticks,
    // stored as 1 and 0.25 * 32767, cut off to 8191.
    const double fraction = std::modf(milliseconds / context.TickLength / 10, &ticks);
    Er.Oper = multiLevelPulseOper;
    Er.WorkArea[PulseWord::OnTime] = *counts;
    Er.WorkArea[wholeTicksWord] = lowWord(ticks);
    Er.WorkArea[tickFractionWord] = lowWord(std::trunc(fraction * 32767));
    // Here the first value is no level, so it is no fault when it doesn't fit the scale of one.
    static_cast<void>(encodeWideLevels(context, milliseconds, Er));
    return {};
}

// Takes a copy of the pulse, so that chooseTiming can correct the period for the encoding that
// follows.
Refusable<void> encodeTwoLevels(const StepCompileContext &context, Pulse pulse, dlERParam &Er)
{
    return chooseTiming(context, pulse).and_then([&](Timing timing) {
        return encodeLowCurrent(context, pulse.lowLevel, Er)
            .and_then([&] { return encodeTiming(context, pulse, timing, Er); })
            .and_then([&] { return encodeWideLevels(context, pulse.lowLevel, Er); });
    });
}

} // namespace

Refusable<void> encodePulseEnd(StepCompileContext &context, dlERParam &Er)
{
    const auto &ends = context.Step.Ends;
    // On boards 3 and 4 the first end stands alone: a second one with a type is refused.
    const Refusable<void> result =
        context.target.isBoard(3, 4)
            ? refuseIf(!isBlank(ends[1].SType), PulseKindNotOnBoard)
                  .and_then([&] { return context.value(ends[0].Value); })
                  .and_then([&](double time) { return encodeLevelTime(context, time, Er); })
            : readPulse(context).and_then([&](Pulse pulse) { return encodeTwoLevels(context, pulse, Er); });
    // Must wait until the result is there, because the level encoders read ModeKind. It is cleared
    // after a refusal too.
    context.ModeKind = LimitMode::None;
    return result;
}

// True where a report after 0 pulses meets a timing that counts from 0, so that encodeTiming would
// subtract 1 from 0. It must run while ModeKind and the lists are as encodePulseEnd will find
// them.
bool lacksInterval(const StepCompileContext &context)
{
    const Refusable<bool> repeats = readPulse(context).and_then([&](Pulse pulse) {
        return chooseTiming(context, pulse).map([&](Timing timing) {
            return lowWord(pulse.pulsesPerReport) == 0 && countsFromZero(context.target, timing);
        });
    });
    return repeats.value_or(false); // what can't be read is refused when it is compiled
}

} // namespace engine::start
