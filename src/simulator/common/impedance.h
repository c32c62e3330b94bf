#pragma once

#include <complex>
#include <functional>
#include <optional>
#include <vector>

namespace simulator {

// A cell as an analyzer sees it: a resistance in series with another one that has a capacitance across it.
struct CellImpedance {
    double series = 0.02;   // ohm
    double transfer = 0.03; // ohm
    double capacitance = 1; // F
    double voltage = 3.6;

    std::complex<double> at(double hertz) const;
};

// The cell that outside relays connect to an analyzer, if there is just one.
using CellSource = std::function<std::optional<CellImpedance>()>;

// From `first` down to `last`, evenly spaced in their logarithm. Empty for a sweep that makes no sense.
std::vector<double> sweepFrequencies(double first, double last, double stepsPerDecade);

} // namespace simulator
