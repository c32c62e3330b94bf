/*
 * Converts between the resistance of a thermistor and its temperature in degrees Celsius, by the
 * Steinhart-Hart or the beta equation. Temperatures come from the formats library; the way back is
 * solved here, where a result that isn't finite becomes 0.
 */
#include "metrology/auxiliary/thermistors.h"

#include "formats/datafile/thermistors.h"

#include <cmath>

namespace metrology {
namespace {

constexpr int maxNewtonSteps = 1500;
constexpr double newtonTolerance = 1e-7;

double finiteOr(double value, double fallback)
{
    return std::isfinite(value) ? value : fallback;
}

} // namespace

double SteinhartHartTemperature(double D, double C, double B, double A, double R)
{
    return formats::SHThermistorTemp(R, A, B, C, D);
}

double ThermistorResistanceSH(double D, double C, double B, double A, double celsius)
{
    const double m = A - 1 / (celsius - absoluteZero);
    if (D == 0) {
        // Without D the equation is C x³ + B x + m = 0 for x = ln R, which has a closed solution.
        // If C is zero too, the result isn't finite and 0 is returned.
        const double y = std::sqrt(std::pow(B / (3 * C), 3) + std::pow(m / C, 2) / 4);
        return finiteOr(std::exp(std::cbrt(y - m / (2 * C)) - std::cbrt(y + m / (2 * C))), 0);
    }
    double x = 0;
    // Newton's method for ln R, starting at 0, so the first step leads to -m / B. A result of -1
    // means that the steps ran out.
    for (int step = 0; step < maxNewtonSteps; ++step) {
        const double change = (D * x * x * x + C * x * x + B * x + m) / (B + 3 * D * x * x + 2 * C * x);
        if (!std::isfinite(change))
            return 0;
        x -= change;
        if (std::abs(change) < newtonTolerance)
            return finiteOr(std::exp(x), 0);
    }
    return -1;
}

double BetaTemperature(double R0, double T0, double B, double R)
{
    return formats::BetaThermistorTemp(R, B, T0, R0);
}

double BetaThermistorResistance(double R0, double T0, double B, double celsius)
{
    // T0 is in kelvins. At T0 the exponent is zero and the result is R0.
    return finiteOr(R0 * std::exp((1 / (celsius - absoluteZero) - 1 / T0) * B), 0);
}

} // namespace metrology
