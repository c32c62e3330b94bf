/*
 * Turns two reference points of an auxiliary input, each a raw reading with the value measured for
 * it, into the constants that convert later readings. fitted first refuses points that drifted,
 * then sends thermistor panels to fittedThermistor and the others to withLine, which lays a
 * straight line through both points. The VBAiParam travels by value, so a failure leaves the
 * caller's record as it was. doubtAbout stands apart: it judges the typed values alone, and fitted
 * does not consult it.
 */
#include "metrology/auxiliary/twopointfit.h"

#include "formats/sensortables.h"
#include "metrology/auxiliary/inputs.h"
#include "metrology/auxiliary/thermistors.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/auxiliary.h"

namespace metrology {
namespace {

using records::VBAiPanelParam;
using records::VBAiParam;
namespace PanelKind = records::PanelKind;

constexpr char failed[] = "Calibration failed.";

Point pointOf(const ReferencePoint &point)
{
    return {point.raw, point.value};
}

Result<VBAiParam> withLine(VBAiParam input, Point high, Point low)
{
    const auto line = lineThrough(low, high);
    if (!line)
        return failure(failed);
    input.Cal = {float(line->slope), float(line->offset)};
    // Tested after the narrowing to float, where a finite double can still become infinite.
    if (!std::isfinite(input.Cal.slope) || !std::isfinite(input.Cal.offset))
        return failure(failed);
    return input;
}

// The model is (t + 27315) × (g + A) = B, with t in hundredths of a degree.
Result<VBAiParam> FitThermistorBeta(VBAiParam input, ReferencePoint high, ReferencePoint low)
{
    constexpr double zeroCelsius = 27315;
    // Equal raw values would make g + A, and so B, 0; equal temperatures would divide by zero
    // below.
    if (high.raw == 0 || low.raw == 0 || high.raw == low.raw || high.value == low.value)
        return failure(failed);
    const double tH = high.value * 100.0, tL = low.value * 100.0;
    const double gH = 100 * std::log(standardResistance(high.raw));
    const double gL = 100 * std::log(standardResistance(low.raw));
    // Both points share B, so (tH + 27315) × (gH + A) = (tL + 27315) × (gL + A), solved here for
    // A.
    const double A = (tL * gL - tH * gH + (gL - gH) * zeroCelsius) / (tH - tL);
    const auto ConstC = platform::roundTo<qint16>(A);
    const auto ConstB = platform::roundTo<qint32>((tL + zeroCelsius) * (gL + A));
    if (!ConstB || !ConstC)
        return failure(failed);
    // The model's t is in hundredths, so this line only scales it: 2500 becomes 25 degrees.
    input.Cal = {.slope = 0.01f, .offset = 0};
    input.ConstB = *ConstB;
    input.ConstC = *ConstC;
    return input;
}

// What the input sees at that temperature; a parallel resistance of 0 stands for none.
double resistanceAt(const VBAiPanelParam &panel, double celsius)
{
    const float *k = panel.Constants;
    const double ohms = panel.Linearisation == BetaEquation
                            ? BetaThermistorResistance(k[R0], k[T0], k[Beta], celsius)
                            : ThermistorResistanceSH(0, k[C], k[B], k[A], celsius);
    // The negated test catches NAN as well as 0 and the -1 of an unsolved equation.
    if (!(ohms > 0))
        return NAN;
    // Conductances add up: 20000 ohms beside a parallel 20000 are seen as 10000.
    return k[ParallelR] == 0 ? ohms : 1 / (1 / ohms + 1.0 / k[ParallelR]);
}

Result<VBAiParam> fittedThermistor(const VBAiPanelParam &panel, VBAiParam input, ReferencePoint high,
                                   ReferencePoint low)
{
    platform::setField(input.RGE.engUnit, u" C ");
    if (panel.SubType == Standard)
        return FitThermistorBeta(input, high, low);
    // Subtypes without a fit here keep the Cal they came with and get only the unit.
    if (panel.SubType > LastWithParallelResistor && panel.SubType != FourTerms)
        return input;
    if (high.raw == low.raw)
        return failure("Matching Low and High setpoint raw values!!!");
    if (panel.SubType == FourTerms)
        return withLine(input, pointOf(high), pointOf(low));
    if (panel.Linearisation > SteinhartHart)
        return input;
    // This line leads from raw values to the ohms expected at each reference temperature, not to
    // degrees; the four-term line above leads to the reference value itself.
    return withLine(input, {high.raw, resistanceAt(panel, high.value)},
                    {low.raw, resistanceAt(panel, low.value)});
}

} // namespace

double driftOf(std::span<const double> readings)
{
    // An odd count leaves the middle reading out: 10, 10, 11, 12, 12 gives 12 - 10 = 2. A single
    // reading has no halves and counts as no drift.
    const std::size_t half = readings.size() / 2;
    if (half == 0)
        return 0;
    const auto meanOf = [](std::span<const double> part) {
        return std::accumulate(part.begin(), part.end(), 0.0) / double(part.size());
    };
    return meanOf(readings.last(half)) - meanOf(readings.first(half));
}

bool hasMoved(const ReferencePoint &high, const ReferencePoint &low)
{
    constexpr double share = 0.01, noise = 2; // of what lies between the points, and in counts
    // Raw values of 4000 and 20000 allow a drift of 160 counts; points less than 200 counts apart
    // allow 2.
    const double most = std::max(share * std::abs(high.raw - low.raw), noise);
    return std::abs(high.drift) > most || std::abs(low.drift) > most;
}

QString doubtAbout(const VBAiParam &input, float high, float low)
{
    constexpr float margin = 0.1f; // a bath may end up somewhat beyond the limit that it was set to
    const auto shown = [](float value) { return platform::localized(platform::formatGeneral(value, 6)); };
    const records::VBRangeParam &limits = input.RGE;
    const float slack = margin * (limits.high - limits.low);
    for (const float value : {high, low}) {
        // Limits of 0 to 100 give a slack of 10, so 105 passes and 111 is doubted. Equal or
        // reversed limits leave no positive slack, which turns this check off.
        if (slack > 0 && (value < limits.low - slack || value > limits.high + slack))
            return QString("%1 lies outside the input's limits, %2 to %3.")
                .arg(shown(value), shown(limits.low), shown(limits.high));
    }
    return high > low ? QString()
                      : QString("%1 is not above %2, the low reference.").arg(shown(high), shown(low));
}

bool isCalibrated(const VBAiPanelParam &panel)
{
    // Rests on the order in which PanelKind numbers its kinds.
    return panel.Kind >= PanelKind::Voltage && panel.Kind <= PanelKind::ThermT;
}

Result<VBAiParam> fitted(const VBAiPanelParam &panel, VBAiParam input, ReferencePoint high,
                         ReferencePoint low)
{
    if (hasMoved(high, low))
        return failure(
            "Calibration failed: the input moved while it was read. Leave the reference as it is until "
            "all readings are taken.");
    if (panel.Kind == PanelKind::Thermistor)
        return fittedThermistor(panel, input, high, low);
    // The line leads to the converted value instead of the temperature, so the conversion has to
    // use the input's own TCType.
    if (panel.Kind == PanelKind::Thermocouple) {
        high.value = formats::ThermoTempToVolt(high.value, quint8(input.Chan.TCType));
        low.value = formats::ThermoTempToVolt(low.value, quint8(input.Chan.TCType));
    }
    return withLine(input, pointOf(high), pointOf(low));
}

} // namespace metrology
