/*
 * Keeps the fixed knowledge about time charts in tables: how each curve is named and keyed, what
 * quantity it shows, and how the units of the X and Y axes scale it. Curves are found by their
 * enum value and units by the index that the settings hold, so the order of the rows is part of
 * their meaning. A curve and an axis meet in their quantity. Lookups of units fall back to a
 * default for an index that doesn't exist, while infoOf expects a valid curve.
 */
#include "datamgmt/timechart/catalogue/timecurves.h"

#include "datamgmt/cycles/catalogue/cyclecurves.h"

namespace datamgmt {
namespace {

using enum TimeCurve;
using Q = TimeQuantity;

// In the order of TimeCurve, because infoOf takes the enum value as the index. legendPlace is an
// order of its own: DC is the sixth row but has place 14. The rows from AV on leave the fields of
// the fixed curves at their defaults.
constexpr TimeCurveInfo curves[] = {
    {V, "Voltage", "V of ", Q::Voltage, "V", "Voltage", "V", 0},
    {I, "Current", "I of ", Q::Current, "I", "Current", "I", 1},
    {PR, "Pulse resistance", "PR of ", Q::Resistance, "PR", "Pulse R", "PulseResis", 2},
    {CC, "Capacity", "C of ", Q::Capacity, "C", "Capacity", "C", 3},
    {E, "Energy", "E of ", Q::Energy, "E", "Energy", "E", 4},
    {DC, "Differential capacity", "Total diff. Cap. of ", Q::DiffCapacity, "DC", "Diff. Cap.", "DiffCap", 14},
    {Vref, "Calculated V ref.", "Calc. V of ", Q::Voltage, "V", "Calc. Vref", "CalcVref", 16},
    {P, "Power", "P of ", Q::Power, "P", "Power", "P", 5},
    {R, "Resistance", "R of ", Q::Resistance, "R", "Resistance", "R", 6},
    {S, "Conductivity", "S of ", Q::Conductivity, "S", "Conductivity", "S", 7},
    {ESR, "ESR", "ESR of ", Q::Resistance, "ESR", "ESR", "ESR", 8},
    {ACZ, "ACZ", "ACZ of ", Q::Resistance, "ACZ", "ACZ", "ACZ", 9},
    {FPV, "FPulseV", "FPulseV of ", Q::Voltage, "FPV", "", "FPulseV", 10},
    {FPI, "FPulseI", "FPulseI of ", Q::Current, "FPI", "", "FPulseI", 11},
    {EVT, "EV temperature", "EVT of ", Q::Temperature, "EVT", "EVT", "EVT", 12},
    {EVH, "EV humidity", "EVH of ", Q::Humidity, "EVH", "EVH", "EVH", 13},
    {DV, "Differential voltage", "Total diff. Vol. of ", Q::DiffVoltage, "", "Diff. Vol.", "DiffVol", 15},
    {DCIR, "DCIR", "DCIR of ", Q::Resistance, "", "DCIR", "DCIR", 17},
    {AV, "V AUX", " V of ", Q::Voltage, "AV"},
    {AT, "T AUX", " T of ", Q::Temperature, "AT"},
    {AP, "P AUX", " P of ", Q::Pressure, "AP"},
    {AI, "I AUX", " I of ", Q::Current},
    {AZ, "? AUX", " ? of ", Q::None, "AZ"},
    {SMB, "SMB ", "", Q::Arbitrary},
    {CAN, "CAN ", "", Q::Arbitrary},
    {VARiable, "VAR", "VAR", Q::Arbitrary},
    {GLOBFLAG, "GLOBFLAG", "GLOBFLAG", Q::Arbitrary},
};

// Runs while compiling. exchange marks a legendPlace and tells whether it was marked before, so a
// second curve with place 4 makes the check fail, and a place beyond the fixed curves makes at()
// stop the compilation. The size is compared last to catch rows missing at the end, which the loop
// can't notice.
constexpr bool isEachComplete()
{
    std::array<bool, fixedCurves> isPlaceTaken{};
    for (size_t i = 0; i < std::size(curves); ++i) {
        if (curves[i].curve != TimeCurve(i)
            || (i < fixedCurves && std::exchange(isPlaceTaken.at(size_t(curves[i].legendPlace)), true)))
            return false;
    }
    return std::size(curves) == size_t(GLOBFLAG) + 1;
}
static_assert(isEachComplete(), "Each curve has its row, and each fixed one a legendPlace of its own.");

// Inputs in bar are read with 101.325 kPa a bar, and shown the same way.
constexpr double kilopascalsPerBar = 101.325, kilopascalsPerPSI = 6.895;

// Chart files keep the index, so these only grow at their end.
constexpr TimeYChoice YChoices[] = {
    {"Voltage/V", Q::Voltage, 1, 0, 4},
    {"Current/A", Q::Current, 1, 0, 8},
    {"Current/mA", Q::Current, 1e3, 0, 5},
    {"Temperature/degC", Q::Temperature},
    {"Temperature/degF", Q::Temperature, 1.8, 32},
    {"Temperature/K", Q::Temperature, 1, 273.15},
    {"Resistance/Ohm", Q::Resistance, 1, 0, 8},
    {"Resistance/mOhm", Q::Resistance, 1e3, 0, 5},
    {"Capacity/Ah", Q::Capacity, 1, 0, 8},
    {"Capacity/mAh", Q::Capacity, 1e3, 0, 5},
    {"Capacity/C", Q::Capacity, 3600, 0, 5},
    {"Energy/Wh", Q::Energy, 1, 0, 8},
    {"Energy/mWh", Q::Energy, 1e3, 0, 5},
    {"Energy/J", Q::Energy, 3600, 0, 5},
    {"Diff. Capacity/[Ah/V]", Q::DiffCapacity, 1, 0, 8},
    {"Diff. Capacity/[mAh/V]", Q::DiffCapacity, 1e3, 0, 5},
    {"Diff. Capacity/[C/V]", Q::DiffCapacity, 3600, 0, 5},
    {"Power/W", Q::Power, 1, 0, 8},
    {"Power/mW", Q::Power, 1e3, 0, 5},
    {"Conductivity/S", Q::Conductivity, 1, 0, 8},
    {"Conductivity/mS", Q::Conductivity, 1e3, 0, 5},
    {"Conductivity/uS", Q::Conductivity, 1e6, 0, 2},
    {"Pressure/Bar", Q::Pressure, 1 / kilopascalsPerBar, 0, 4},
    {"Pressure/kPa", Q::Pressure, 1, 0, 4},
    {"Pressure/PSI", Q::Pressure, 1 / kilopascalsPerPSI, 0, 4},
    {"SMB/CAN/VAR/arbitrary", Q::Arbitrary},
    {"Rel. Hum./%", Q::Humidity},
    {"Current/uA", Q::Current, 1e6, 0, 8},
    {"Capacity/uAh", Q::Capacity, 1e6, 0, 8},
    {"Energy/uWh", Q::Energy, 1e6, 0, 8},
    {"Power/uW", Q::Power, 1e6, 0, 8},
    {"Diff. Voltage/[V/Ah]", Q::DiffVoltage, 1, 0, 8},
    {"Diff. Voltage/[V/mAh]", Q::DiffVoltage, 1e-3, 0, 11},
    {"Diff. Voltage/[V/uAh]", Q::DiffVoltage, 1e-6, 0, 14},
};

using X = TimeXQuantity;
// Times are divided by their scale and the others multiplied: 5400 s / 3600 is 1.5 h, and 0.6 Ah x
// 1000 is 600 mAh. X.Data holds the index, so a row put in between would change the unit of
// existing settings.
constexpr TimeXChoice XChoices[] = {
    {"Time/h", X::Time, 3600},      {"Time/min", X::Time, 60},    {"Time/s", X::Time},
    {"Time/ms", X::Time, 0.001},    {"Capacity/Ah", X::Capacity}, {"Capacity/mAh", X::Capacity, 1e3},
    {"Voltage/V", X::Voltage},      {"Energy/Wh", X::Energy},     {"Energy/mWh", X::Energy, 1e3},
    {"Time/days", X::Time, 86400},  {"P-Cycle", X::Cycle},        {"Capacity/uAh", X::Capacity, 1e6},
    {"Energy/uWh", X::Energy, 1e6},
};

} // namespace

// Doesn't check the range, so a type that comes from elsewhere has to be a valid TimeCurve.
const TimeCurveInfo &infoOf(TimeCurve curve)
{
    return curves[size_t(curve)];
}

std::span<const TimeYChoice> timeYChoices()
{
    return YChoices;
}

// An axis number above AddRightAxis counts as that axis. Returned by value, since an index beyond
// the table gives a temporary with scale 1 and offset 0, which leaves values unchanged.
TimeYChoice unitOf(const TCurveSettings &curve, const TChartSettings &settings)
{
    const size_t choice = settings.Y.at(std::min<int>(curve.Yaxis, AddRightAxis)).Data;
    return choice < std::size(YChoices) ? YChoices[choice] : TimeYChoice{};
}

bool hasVLevel(int YData)
{
    // The indexes of Capacity/Ah, Capacity/mAh and Capacity/C in YChoices.
    constexpr int first = 8, last = 10;
    return YData >= first && YData <= last;
}

std::span<const TimeXChoice> timeXChoices()
{
    return XChoices;
}

const TimeXChoice &timeXChoice(int XData)
{
    // The cast turns a negative index into a huge one, so a single comparison covers both ends: -1
    // and 13 both give Time/h.
    return XChoices[size_t(XData) < std::size(XChoices) ? XData : 0];
}

// Uses the units known for cycle charts. A unit that belongs to none of the four kinds of input
// ends as AZ, so an input always gets a curve.
TimeCurve auxCurveOf(const QString &unit)
{
    switch (auxUnitOf(unit).curve) {
    case CycleCurve::AV:
        return AV;
    case CycleCurve::AT:
        return AT;
    case CycleCurve::AP:
        return AP;
    case CycleCurve::AI:
        return AI;
    default:
        return AZ;
    }
}

} // namespace datamgmt
