#include "metrology/uncertainty.h"

#include "metrology/twopoint.h"

#include <algorithm>
#include <cmath>

namespace metrology {
namespace {

constexpr double ppm = 1e-6, percent = 0.01;
constexpr double coverageFactor = 2;
constexpr double normal95 = 1.96, triangular = 2.45, uShaped = 1.414, normal99 = 3;

// The standard uncertainty of a reading that comes in such steps.
double ofResolution(double step)
{
    return step / std::sqrt(12.0);
}

} // namespace

Statistics statisticsOf(std::span<const double> readings)
{
    const int count = int(readings.size());
    if (count == 0)
        return {};
    // Summed from the first one, so that equal readings have no deviation at all.
    double excess = 0;
    for (const double reading : readings)
        excess += reading - readings.front();
    const double average = readings.front() + excess / count;
    double squares = 0;
    for (const double reading : readings)
        squares += (reading - average) * (reading - average);
    return {average, count > 1 ? std::sqrt(squares / (count - 1)) : 0, count};
}

double UncertaintyBudget::CalcDeviceTypeANormUnc(const Statistics &readings) const
{
    const double factor =
        readings.count < std::ssize(smallSampleFactors) ? smallSampleFactors[readings.count] : 1;
    return readings.deviation / std::sqrt(readings.count) * factor;
}

double UncertaintyBudget::CalcExtTypeANormUnc(double value) const
{
    return value * temperatureCoefficientPpm * ppm * triangular;
}

double UncertaintyBudget::CalcExtTypeBNormUnc(double value) const
{
    return std::hypot(value * thermalEmfPpm * ppm * normal95, value * ambientPpm * ppm * uShaped);
}

double UncertaintyBudget::CalcTesterVTypeBNormUnc(double voltageSpan) const
{
    return std::hypot(ofResolution(voltageSpan / fullWord),
                      voltageSpan * testerVoltagePercent * percent / normal99);
}

std::optional<double> UncertaintyBudget::CalcMeterTypeBNormUnc(double volts) const
{
    constexpr TFMrange fullScales{0.1, 1, 10, 100, 1000}, limits{0.12, 1.2, 12, 120, 1200};
    constexpr double noiseAtOneCycle = 5e-7;
    const double reading = std::abs(volts);
    const auto range = std::size_t(std::ranges::upper_bound(limits, reading) - limits.begin());
    if (range == limits.size())
        return std::nullopt;
    const double accuracy = FMeterUnc.RelUnc.PctRng[range] * percent * fullScales[range]
                            + FMeterUnc.RelUnc.PctRd[range] * percent * reading
                            + (FMeterUnc.NPLC == 1 ? noiseAtOneCycle : 0);
    return std::hypot(ofResolution(FMeterUnc.ResFactor * fullScales[range]), accuracy / normal95,
                      FMeterUnc.CalUnc[range] / coverageFactor);
}

std::optional<double> UncertaintyBudget::GetCombinedVoltUnc(const Statistics &meter, const Statistics &tester,
                                                            double voltageSpan) const
{
    const std::optional<double> ofMeter = CalcMeterTypeBNormUnc(meter.average);
    if (!ofMeter)
        return std::nullopt;
    const double typeA = std::hypot(CalcDeviceTypeANormUnc(meter), CalcDeviceTypeANormUnc(tester),
                                    CalcExtTypeANormUnc(tester.average));
    const double typeB =
        std::hypot(*ofMeter, CalcTesterVTypeBNormUnc(voltageSpan), CalcExtTypeBNormUnc(tester.average));
    return coverageFactor * std::hypot(typeA, typeB);
}

std::optional<double> UncertaintyBudget::GetCombinedCurrUnc(const Shunt &shunt, const Statistics &shuntVolts,
                                                            double testerAmperes) const
{
    const double volts = shuntVolts.average;
    const std::optional<double> ofMeter = CalcMeterTypeBNormUnc(volts);
    if (!ofMeter)
        return std::nullopt;
    const double typeA = std::hypot(ConvertToCurrentUncAmps(shunt, CalcDeviceTypeANormUnc(shuntVolts), volts),
                                    CalcExtTypeANormUnc(volts / shunt.ohms));
    const double typeB =
        std::hypot(ConvertToCurrentUncAmps(shunt, *ofMeter, volts), CalcExtTypeBNormUnc(testerAmperes));
    return coverageFactor * std::hypot(typeA, typeB);
}

std::optional<double> UncertaintyBudget::GetCombinedDirectCurrUnc(const Statistics &amperes) const
{
    const double reading = std::abs(amperes.average);
    const std::optional<double> accuracy = MeterAccuracy(reading);
    if (!accuracy)
        return std::nullopt;
    const double typeA = std::hypot(CalcDeviceTypeANormUnc(amperes), CalcExtTypeANormUnc(reading));
    const double typeB = std::hypot(*accuracy / normal95, CalcExtTypeBNormUnc(reading));
    return coverageFactor * std::hypot(typeA, typeB);
}

// The relative uncertainties of shunt and meter in quadrature, multiplied out so that 0 V has a result.
std::optional<double> MeterAccuracy(double amperes)
{
    struct Range {
        double below;
        double percent; // of the reading
        double base;
    };
    constexpr Range ranges[] = {{0.01, 0.005, 1e-6}, {0.1, 0.01, 4e-6}, {1, 0.05, 6e-5}, {3, 0.1, 6e-4}};
    for (const Range &range : ranges) {
        if (amperes < range.below)
            return amperes * range.percent / 100 + range.base;
    }
    return std::nullopt;
}

double ConvertToCurrentUncAmps(const Shunt &shunt, double uncertaintyVolts, double volts)
{
    return std::hypot(volts * shunt.uncertaintyPpm * ppm / coverageFactor, uncertaintyVolts) / shunt.ohms;
}

} // namespace metrology
