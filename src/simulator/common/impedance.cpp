/*
 * Computes the impedance of a simple cell model and the frequencies of a logarithmic sweep.
 */
#include "simulator/common/impedance.h"

#include <numbers>

namespace simulator {

std::complex<double> CellImpedance::at(double hertz) const
{
    // A resistance in series with a resistor and capacitor in parallel: at 0 Hz it is `series +
    // transfer`.
    return series + transfer / std::complex(1.0, 2 * std::numbers::pi * hertz * transfer * capacitance);
}

std::vector<double> sweepFrequencies(double first, double last, double stepsPerDecade)
{
    constexpr double mostSteps = 10'000, rounding = 1e-4;
    std::vector<double> frequencies;
    // The small addition saves the last step from rounding: 1000 to 1 Hz at 10 per decade gives 30
    // steps and 31 frequencies.
    const double steps = std::log10(first / last) * stepsPerDecade + rounding;
    // Written as a negation so that NaN fails too.
    if (!(last > 0 && stepsPerDecade > 0 && steps < mostSteps))
        return frequencies;
    for (int step = 0; step <= steps; ++step)
        frequencies.push_back(first * std::pow(10, -step / stepsPerDecade));
    return frequencies;
}

} // namespace simulator
