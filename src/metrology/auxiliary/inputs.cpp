/*
 * Turns a raw reading of an auxiliary input into a value by the kind of its panel. Voltages and
 * plain inputs are first scaled with the input's slope and offset; thermistors go on through a
 * resistance to a temperature, by the equation that the panel names.
 */
#include "metrology/auxiliary/inputs.h"

#include "formats/sensortables.h"
#include "metrology/auxiliary/thermistors.h"
#include "records/devices/auxiliary.h"

#include <cmath>

namespace metrology {
namespace {

using records::VBAiPanelParam;
using records::VBAiParam;

// The model to which the calibration fits ConstB and ConstC, in hundredths of a degree.
double standardThermistorValue(const VBAiParam &input, double raw)
{
    const double resistance = standardResistance(raw);
    // ConstB and ConstC are in hundredths, hence the factor 100 on the logarithm and the division
    // by 100. Adding absoluteZero, which is negative, turns kelvins into degrees Celsius.
    return raw == 0 ? 0 : input.ConstB / (input.ConstC + 100 * std::log(resistance)) / 100 + absoluteZero;
}

double thermistorValue(const VBAiPanelParam &panel, const VBAiParam &input, double raw)
{
    const float *k = panel.Constants;
    double resistance = scaled(input, raw);
    // This mode starts from the raw reading, so slope and offset have no effect on it.
    if (panel.SubType == Standard)
        return standardThermistorValue(input, raw);
    if (panel.SubType == FourTerms && panel.Linearisation == SteinhartHart)
        return SteinhartHartTemperature(k[D], k[C], k[B], k[A], resistance);
    if (panel.SubType > LastWithParallelResistor)
        return 0;
    // Takes the parallel resistor out of the measured value: 5000 ohms measured across 10000 leave
    // 10000 for the thermistor. Zero means that there is none.
    if (k[ParallelR] != 0)
        resistance = 1 / (1 / resistance - 1.0 / k[ParallelR]);
    if (panel.Linearisation == BetaEquation)
        return BetaTemperature(k[R0], k[T0], k[Beta], resistance);
    return panel.Linearisation == SteinhartHart ? SteinhartHartTemperature(0, k[C], k[B], k[A], resistance)
                                                : 0;
}

} // namespace

double standardResistance(double raw)
{
    // A raw 13107 gives 1 / (0.0001 - 0.000005), about 10526 ohms. The divisor reaches zero at a
    // raw 262140, so readings must stay below that.
    return 1 / (1.3107 / raw - 0.000005);
}

double scaled(const VBAiParam &input, double raw)
{
    return raw * input.Cal.slope + input.Cal.offset;
}

double inputValue(const VBAiPanelParam &panel, const VBAiParam &input, double raw)
{
    switch (panel.Kind) {
    case records::PanelKind::Thermocouple:
        return formats::ThermoVoltToTemp(float(scaled(input, raw)), quint8(input.Chan.TCType));
    case records::PanelKind::Thermistor:
        return thermistorValue(panel, input, raw);
    default:
        return scaled(input, raw);
    }
}

} // namespace metrology
