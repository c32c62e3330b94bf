/*
 * Builds the procedure file behind direct mode and converts set points into its terms: step
 * number, controlled and limiting quantities, and board codes. The file is written once at the
 * start, with a step for each direction and range, so that later set points need only new codes in
 * one step. DirectModeLimits picks the letters from the point, directStep puts them into the
 * steps, and limitsOfLoaded reads them back from the loaded procedure. withSetPoint then uses both
 * sets to decide which codes of a compiled step to overwrite.
 */
#include "engine/remote/direct/procedure.h"

#include "engine/base/stores/procstore.h"
#include "engine/exec/supervision/limits/limitwords.h"
#include "engine/start/compiler/step/codes.h"
#include "engine/start/compiler/step/ranges.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/waveform/livelimits.h"
#include "formats/procedure/writer.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using formats::StepParamStr;
using platform::formatMask;
using start::CompileTarget;
using start::fullRangeCode;
using start::Side;

// Charge takes steps 2 to 5 and discharge 6 to 9, followed by the rest at 10 and the end at 11.
constexpr int firstChargeStep = 2, firstDischargeStep = 6, restStep = stepsBeforeEnd, endStep = 11;
// A thousandth kept clear of the channel's own limits.
constexpr double margin = 0.001;
constexpr double smallestResistance = 1e-8;
constexpr QLatin1String longestStepTime("596:31:23");
// The same time as in the text above, 2147483 seconds. One second more, counted in milliseconds,
// would no longer fit into a signed 32-bit number.
constexpr double longestStepSeconds = (596 * 60 + 31) * 60 + 23;
constexpr QLatin1String noMode("        ");

// For a charge the voltage is an upper bound, for a discharge a lower one; the resistance is a
// lower bound in both.
struct Values {
    double current, voltage, power, resistance;
};

Side sideOf(const SetPoint &point)
{
    // Whatever isn't a charge counts as discharge, a rest included. DirectModeOpStep therefore has
    // to sort out the rest before it asks for the side.
    return point.ChMode == directCharge ? Side::Charge : Side::Discharge;
}

int rangeOf(const SetPoint &point)
{
    return point.CurrentRange >= 1 && point.CurrentRange <= fullRangeCode ? point.CurrentRange
                                                                          : fullRangeCode;
}

int stepOf(Side side, int range)
{
    // The full range comes first on each side: charging in range 4 is step 2 and in range 1 step
    // 5, discharging in range 1 is step 9.
    return (side == Side::Charge ? firstChargeStep : firstDischargeStep) + fullRangeCode - range;
}

char rangeOnBoard(const CompileTarget &target, int range)
{
    // A range that the channel lacks still has its step, which then runs in the full range.
    return char('0' + (start::hasRange(target, range) ? range : fullRangeCode));
}

// The compiler's own: a board may run the step in another range than the one that was asked for.
double fullScaleOf(const CompileTarget &target, const SetPoint &point)
{
    start::StepCompileContext step{.target = target,
                                   .Step = {.Range = rangeOnBoard(target, rangeOf(point))},
                                   .StepType = start::StepKind::Charge};
    return start::chooseRange(step) ? step.fullScale(sideOf(point)) : 0;
}

// The compiler refuses lower ones on system type 6.
double lowestVoltage(const CompileTarget &target)
{
    constexpr double lowestShareOnType6 = 0.06;
    // With a lowest voltage of 0 V and a span of 5 V this is 0.3 V on type 6.
    return target.channel.minV + (target.isSystem(6) ? lowestShareOnType6 * target.voltageSpan() : 0);
}

// The most that a step allows.
Values ceilingOf(const CompileTarget &target, Side side, int range)
{
    const records::CdParm own = target.parameters(side);
    const double maxV = target.channel.maxV;
    // With a span of 5 V the gap is 5 mV. It goes below the upper limit of a charge and above the
    // lower limit of a discharge.
    const double gap = margin * target.voltageSpan();
    const double current = (1 - margin) * own.Imax / target.rangeRatio(range);
    const double voltage =
        side == Side::Charge
            ? std::min<double>(maxV, own.Vsafe) - gap
            : std::max(std::max<double>(target.channel.minV, own.Vsafe) + gap, lowestVoltage(target));
    // Ilim caps the full range only; the smaller ranges are bounded by their share of Imax.
    return {range == fullRangeCode ? std::min<double>(current, own.Ilim) : current, voltage,
            std::min(current * maxV, (1 - margin) * own.Plim), smallestResistance};
}

// The current is always 0: it reaches the board only as a set point.
Values valuesOf(const CompileTarget &target, Side side, const Values &ceiling, const SetPoint *point)
{
    // Without a point the step gets the ceiling, as for the steps that the first set point doesn't
    // use.
    if (!point)
        return {0, ceiling.voltage, ceiling.power, ceiling.resistance};
    // The voltage is first brought into the channel's range, then held to the ceiling: a charge
    // may end lower but not higher, a discharge higher but not lower. The unary plus makes values
    // of the fields, so that no reference is bound to them.
    const double voltage = std::min(std::max(+point->Voltage, +target.channel.minV), +target.channel.maxV);
    return {0, side == Side::Charge ? std::min(ceiling.voltage, voltage) : std::max(ceiling.voltage, voltage),
            std::min<double>(ceiling.power, std::max(+point->Power, 0.0f)),
            std::max<double>(ceiling.resistance, point->Resistance)};
}

formats::LimitParamStr quantityOf(QChar letter, const Values &values, QStringView voltageMask)
{
    constexpr QStringView scientific = u"0.000E+0";
    // Names are padded to eight characters. Their first visible letter matters, as limitsOfLoaded
    // recognizes the quantity by it. Any letter other than I, V and P gives the resistance.
    if (letter == u'I')
        return {"Current ", formatMask(u"0.000000", values.current)};
    if (letter == u'V')
        return {"Voltage ", formatMask(voltageMask, values.voltage)};
    if (letter == u'P')
        return {" Power  ", formatMask(scientific, values.power)};
    return {" Resis  ", formatMask(scientific, values.resistance)};
}

formats::ReportParamStr timeReport(double seconds)
{
    // 90.5 seconds become 90500 ms and then 0:1:30.500. Longer times than a step can last are cut
    // to the longest.
    const qint64 ms = std::llround(std::min(seconds, longestStepSeconds) * 1000);
    return {"StepTime", QString::asprintf("%lld:%lld:%lld.%03lld", ms / 3'600'000, ms / 60'000 % 60,
                                          ms / 1000 % 60, ms % 1000)};
}

void enterReports(StepParamStr &step, const DirectReports &reports, double largestVoltage,
                  double largestCurrent)
{
    constexpr QStringView mask = u"0.0###";
    auto report = step.Report.begin();
    *report++ = reports.DataTime > 0 ? timeReport(reports.DataTime)
                                     : formats::ReportParamStr{"StepTime", longestStepTime};
    // A change as large as the whole range would never occur, so such a report is left out. The
    // current then moves up into the voltage's place.
    if (reports.DataV > 0 && reports.DataV < largestVoltage)
        *report++ = {"Voltage ", formatMask(mask, reports.DataV)};
    if (reports.DataI > 0 && reports.DataI < largestCurrent)
        *report = {"Current ", formatMask(mask, reports.DataI)};
}

StepParamStr endlessStep(const char *type, char range, char option, int next)
{
    // It does end after the longest time, and goes to the step given as next.
    return {.SType = type,
            .Mode = noMode,
            .Range = range,
            .Option1 = option,
            .Option2 = option,
            .Option3 = 'N',
            .Ends = {{{"StepTime", " = ", longestStepTime, QString::asprintf("%03d", next)}}}};
}

StepParamStr directStep(const CompileTarget &target, Side side, int range, const SetPoint &point,
                        const DirectReports &reports)
{
    const int number = stepOf(side, range);
    // Only the step that the first set point leads to carries its values. The others get the
    // ceiling until a set point rewrites them.
    const bool isOpStep = number == DirectModeOpStep(point);
    const Values ceiling = ceilingOf(target, side, range);
    const Values values = valuesOf(target, side, ceiling, isOpStep ? &point : nullptr);
    const QStringView voltageMask =
        isOpStep && side == Side::Discharge ? QStringView(u"0.00000") : u"0.000000";
    // The letters depend on the point and not on the step, so charge and discharge steps of all
    // ranges have the same ones. limitsOfLoaded relies on that. There is at least one letter,
    // which front() needs.
    const QString letters = DirectModeLimits(target, point);

    StepParamStr step = endlessStep(side == Side::Charge ? " Charge " : "Dischrge",
                                    rangeOnBoard(target, range), 'Y', number + 1);
    // The first letter is controlled, the up to three others are limits.
    const formats::LimitParamStr controlled = quantityOf(letters.front(), values, voltageMask);
    step.Mode = controlled.Mode;
    step.Value = controlled.Value;
    std::ranges::transform(letters.mid(1), step.Limit.begin(),
                           [&](QChar letter) { return quantityOf(letter, values, voltageMask); });
    enterReports(step, reports, target.channel.maxV, ceiling.current);
    return step;
}

template<typename Code>
Code codeOf(double share)
{
    // The share of full scale is spread over the whole range of the code: 0.2 gives 13107 in 16
    // bits. Shares outside 0 to 1 are clamped, and what can't be rounded becomes 0.
    return platform::roundTo<Code>(std::clamp(share, 0.0, 1.0) * std::numeric_limits<Code>::max())
        .value_or(0);
}

records::u32 ScaleDirectResistance(double span, double fullScale, double resistance)
{
    // Without a positive resistance the code is the largest one.
    return resistance > 0 ? exec::EncodeResistanceLimit(span, fullScale, resistance) : start::largestCode32;
}

} // namespace

int DirectModeOpStep(const SetPoint &point)
{
    return point.ChMode == directRest ? restStep : stepOf(sideOf(point), rangeOf(point));
}

QString DirectModeLimits(const CompileTarget &target, const SetPoint &point)
{
    const double fullScale = fullScaleOf(target, point);
    // Full scale itself is already outside for current and power, while both ends of the voltage
    // range are inside.
    const QString I = point.Current >= 0 && point.Current < fullScale ? "I" : "";
    const QString V = point.Voltage >= target.channel.minV && point.Voltage <= target.channel.maxV ? "V" : "";
    const QString P = point.Power >= 0 && point.Power < target.channel.maxV * fullScale ? "P" : "";
    // The order decides what is controlled: a resistance comes first, otherwise the power, then
    // the current. On a 0 to 5 V channel, 2 A with 4.2 V, power -1 and resistance 0 gives IV, a
    // controlled current with a voltage limit. A power of 0 counts as given and leads.
    const QString letters = point.Resistance > 0 ? "R" + I + V + P : P + I + V;
    // The steps need something to control, so the current stands in when nothing is usable.
    return letters.isEmpty() ? "I" : letters;
}

QString limitsOfLoaded(int channel)
{
    const auto &rows = base::procRows(channel).text;
    // No such row means that no procedure is loaded, and then there are no limits.
    if (!rows.has(firstChargeStep))
        return {};
    const formats::StepParamStr &step = rows[firstChargeStep];
    QString letters;
    for (const QString &quantity : {step.Mode, step.Limit[0].Mode, step.Limit[1].Mode, step.Limit[2].Mode})
        letters += platform::trim(quantity).left(1).replace(u'C', u'I');
    return letters;
}

bool isCurrentClear(const CompileTarget &target, const SetPoint &point, const QString &limits)
{
    constexpr float none = -1;
    const QString usable = DirectModeLimits(target, point);
    const auto isLimited = [&](QChar letter) { return limits.contains(letter) && usable.contains(letter); };
    // Power or resistance must be both in the loaded steps and usable in the point, since
    // withSetPoint can't add them to a step. For a charge a usable voltage is enough, because its
    // code is written even if the start had none. A current of -2 passes only with a rest.
    return point.Current >= 0 || point.ChMode == directRest
           || (point.Current == none
               && (isLimited(u'P') || isLimited(u'R')
                   || (sideOf(point) == Side::Charge && usable.contains(u'V'))));
}

Result<QString> BuildDirectModeProcedure(int channel, const CompileTarget &target, const SetPoint &point,
                                         const DirectReports &reports)
{
    formats::TWriteXMLProcFile procedure({}, formats::ProcedureVariant::Engine);
    std::tie(procedure.WBV1, procedure.WBV2, procedure.WBV3, procedure.WBV4) = std::tuple(1, 5, 5493, 43152);
    procedure.WBVer = 11;
    procedure.Description = "Internal test procedure for TvkNet control. DO NOT CHANGE!!!";

    std::vector<StepParamStr> &steps = procedure.ProcArrayStr;
    // ProcArrayStr is filled from index 1 so that it matches the step numbers.
    steps[1] = endlessStep("  Rest  ", '1', 'N', DirectModeOpStep(point));
    for (const Side side : {Side::Charge, Side::Discharge}) {
        for (int range = 1; range <= fullRangeCode; ++range)
            steps[stepOf(side, range)] = directStep(target, side, range, point, reports);
    }
    steps[restStep] = endlessStep("  Rest  ", '1', 'N', 1); // from where the set point is restored
    if (reports.DataTime > 0)
        steps[restStep].Report[0] = timeReport(reports.DataTime);
    steps[endStep] = {.SType = "  End   ", .Mode = noMode};

    // Channel 0 gets the number 0001. The name depends on the channel alone, so each start
    // replaces the file of the one before.
    const QString name =
        QString::asprintf("DO NOT MODIFY TvkNet %04d", channel + 1) + start::procedureExtension;
    // The name is returned only after the file was written; an error in either stage passes
    // through instead.
    return procedure.content()
        .and_then([&](const QByteArray &bytes) {
            return platform::replaceFileUnsynced(start::inProcedureFolder(name), bytes);
        })
        .map([&] { return name; });
}

records::dlAlgParam withSetPoint(records::dlAlgParam step, const CompileTarget &target, const SetPoint &point,
                                 const QString &limits)
{
    const double fullScale = fullScaleOf(target, point), span = target.voltageSpan();
    const bool takesVoltage = sideOf(point) == Side::Charge || start::keepsDischargeVoltage(target.board);
    const QString usable = DirectModeLimits(target, point);
    // 1 A at a full scale of 5 A is a share of 0.2. Current and voltage are also written where
    // only the point has them; power and resistance below need a procedure that already has the
    // letter.
    if (limits.contains(u'I') || usable.contains(u'I'))
        step.ILim = codeOf<records::u16>(point.Current / fullScale);
    // Measured from the channel's lowest voltage: 4 V on a 0 to 5 V channel is 0.8, code 52428.
    // For a discharge the procedure lacks a voltage for, the board must be able to keep one.
    if (limits.contains(u'V') || (usable.contains(u'V') && takesVoltage))
        step.VLim = codeOf<records::u16>((double(point.Voltage) - target.channel.minV) / span);
    if (limits.contains(u'P'))
        step.PLim = codeOf<records::u32>(point.Power / (fullScale * span));
    if (limits.contains(u'R'))
        step.RLim = ScaleDirectResistance(span, fullScale, point.Resistance);
    return step;
}

} // namespace engine::remote
