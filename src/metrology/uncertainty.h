#pragma once

#include <array>
#include <optional>
#include <span>

// The uncertainty budget of a point that is verified against a meter, in volts or amperes.
namespace metrology {

// A value for each DC voltage range of the meter: 100 mV, 1 V, 10 V, 100 V, 1000 V.
using TFMrange = std::array<double, 5>;

struct TFMaccuracy {
    TFMrange PctRd{};  // percent of the reading
    TFMrange PctRng{}; // percent of the range
};

inline constexpr TFMaccuracy accuracyOf34470A{{0.004, 0.002, 0.0016, 0.0038, 0.0038},
                                              {0.0035, 0.0004, 0.0002, 0.0006, 0.0006}};
inline constexpr TFMaccuracy accuracyOf34465A{{0.005, 0.0035, 0.003, 0.004, 0.004},
                                              {0.0035, 0.0004, 0.0004, 0.0006, 0.0006}};

struct TFMeterUnc {
    TFMaccuracy RelUnc;
    TFMrange CalUnc{}; // volts, k = 2
    double ResFactor = 0;
    int NPLC = 10;
};

struct Shunt {
    double ohms = 1;
    double uncertaintyPpm = 0; // k = 2
};

struct Statistics {
    double average = 0;
    double deviation = 0; // of the sample
    int count = 0;
};

Statistics statisticsOf(std::span<const double> readings);

// The terms are standard uncertainties; the two combined ones are expanded with k = 2.
struct UncertaintyBudget {
    TFMeterUnc FMeterUnc;
    double temperatureCoefficientPpm = 20;
    double thermalEmfPpm = 10;
    double ambientPpm = 5;
    double testerVoltagePercent = 0.02;
    // Student's factor by the number of readings; 1 beyond the table.
    std::array<double, 10> smallSampleFactors{1, 1, 1, 1, 1.7, 1.7, 1.3, 1.3, 1.2, 1.2};

    double CalcDeviceTypeANormUnc(const Statistics &readings) const;
    double CalcExtTypeANormUnc(double value) const;
    double CalcExtTypeBNormUnc(double value) const;
    double CalcTesterVTypeBNormUnc(double voltageSpan) const;
    // These three give nothing for a reading beyond the meter's ranges.
    std::optional<double> CalcMeterTypeBNormUnc(double volts) const;
    std::optional<double> GetCombinedVoltUnc(const Statistics &meter, const Statistics &tester,
                                             double voltageSpan) const;
    std::optional<double> GetCombinedCurrUnc(const Shunt &shunt, const Statistics &shuntVolts,
                                             double testerAmperes) const;
    // Of a meter that reads the current itself; nothing beyond its range.
    std::optional<double> GetCombinedDirectCurrUnc(const Statistics &amperes) const;
};

// Of a meter that reads the current directly, in amperes; nothing from 3 A on.
std::optional<double> MeterAccuracy(double amperes);

double ConvertToCurrentUncAmps(const Shunt &shunt, double uncertaintyVolts, double volts);

} // namespace metrology
