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

constexpr char failed[] = "Calibration failed.";
constexpr int lastLinearKind = 6;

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
    if (!std::isfinite(input.Cal.slope) || !std::isfinite(input.Cal.offset))
        return failure(failed);
    return input;
}

// The model is (t + 27315) × (g + A) = B, with t in hundredths of a degree.
Result<VBAiParam> FitThermistorBeta(VBAiParam input, ReferencePoint high, ReferencePoint low)
{
    constexpr double zeroCelsius = 27315;
    if (high.raw == 0 || low.raw == 0 || high.raw == low.raw || high.value == low.value)
        return failure(failed);
    const double tH = high.value * 100.0, tL = low.value * 100.0;
    const double gH = 100 * std::log(standardResistance(high.raw));
    const double gL = 100 * std::log(standardResistance(low.raw));
    const double A = (tL * gL - tH * gH + (gL - gH) * zeroCelsius) / (tH - tL);
    const auto ConstC = platform::roundTo<qint16>(A);
    const auto ConstB = platform::roundTo<qint32>((tL + zeroCelsius) * (gL + A));
    if (!ConstB || !ConstC)
        return failure(failed);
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
    if (!(ohms > 0))
        return NAN;
    return k[ParallelR] == 0 ? ohms : 1 / (1 / ohms + 1.0 / k[ParallelR]);
}

Result<VBAiParam> fittedThermistor(const VBAiPanelParam &panel, VBAiParam input, ReferencePoint high,
                                   ReferencePoint low)
{
    platform::setField(input.RGE.engUnit, u" C ");
    if (panel.SubType == Standard)
        return FitThermistorBeta(input, high, low);
    if (panel.SubType > LastWithParallelResistor && panel.SubType != FourTerms)
        return input;
    if (high.raw == low.raw)
        return failure("Matching Low and High setpoint raw values!!!");
    if (panel.SubType == FourTerms)
        return withLine(input, pointOf(high), pointOf(low));
    if (panel.Linearisation > SteinhartHart)
        return input;
    return withLine(input, {high.raw, resistanceAt(panel, high.value)},
                    {low.raw, resistanceAt(panel, low.value)});
}

} // namespace

bool isCalibrated(const VBAiPanelParam &panel)
{
    return panel.Kind >= 1 && panel.Kind <= lastLinearKind;
}

Result<VBAiParam> fitted(const VBAiPanelParam &panel, VBAiParam input, ReferencePoint high,
                         ReferencePoint low)
{
    if (panel.Kind == Thermistors)
        return fittedThermistor(panel, input, high, low);
    if (panel.Kind == Thermocouples) {
        high.value = formats::ThermoTempToVolt(high.value, quint8(input.Chan.TCType));
        low.value = formats::ThermoTempToVolt(low.value, quint8(input.Chan.TCType));
    }
    return withLine(input, pointOf(high), pointOf(low));
}

} // namespace metrology
