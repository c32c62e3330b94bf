/*
 * Answers what an entry of the catalogue allows in units and format, and what its heading and
 * format become when another unit is picked. The unit lists are fixed tables, and a unit is known
 * by its position in them. unitsOf finds the list of an entry, and withUnit relies on it both to
 * check the position and to fetch the suffix. Nothing here keeps any state, so the functions can
 * be called in any order.
 */
#include "viewer/core/columns/units.h"

#include "viewer/core/columns/catalogue.h"

namespace viewer {
namespace {

// Factors multiply and divisors divide the base unit: 2 Ah are 2 * 3600 = 7200 C, and 7200 s are
// 7200 / 3600 = 2 hours.
constexpr double milli = 1e3, micro = 1e6, perHour = 3600, perMinute = 60;

// Position 0 must stay the standard display, since withUnit compares with StandardUnit to choose
// the format.
constexpr Unit times[] = {{"Standard", ""},
                          {"Hours", " (Hr)", 1, perHour},
                          {"Minutes", " (min)", 1, perMinute},
                          {"Seconds", " (sec)"},
                          {"mS", " (mS)", milli}};
constexpr Unit capacities[] = {{"Amp-Hour", " (AHr)"},
                               {"mAHr", " (mAHr)", milli},
                               {"uAHr", " (uAHr)", micro},
                               {"Coulomb", " (C)", perHour}};
constexpr Unit energies[] = {{"Watt-Hour", " (WHr)"},
                             {"mWHr", " (mWHr)", milli},
                             {"uWHr", " (uWHr)", micro},
                             {"Joule", " (J)", perHour}};
constexpr Unit currents[] = {{"Amps", " (A)"}, {"mA", " (mA)", milli}, {"uA", " (uA)", micro}};
constexpr Unit voltages[] = {{"Volts", " (V)"}, {"mV", " (mV)", milli}, {"uV", " (uV)", micro}};
constexpr Unit powers[] = {{"Watt", " (W)"}, {"mW", " (mW)", milli}, {"uW", " (uW)", micro}};
constexpr Unit waveforms[] = {{"AHr-WHr", ""}, {"mAHr-mWHr", "", milli}, {"uAHr-uWHr", "", micro}};
constexpr Unit resistances[] = {{"Ohms", " (Ohms)"}, {"mOhms", " (mOhms)", milli}};
constexpr Unit conductivities[] = {{"S", " (S)"}, {"mS", " (mS)", milli}, {"uS", " (uS)", micro}};
// Fahrenheit must stay at position 1, the number that UnitIndex gives it.
constexpr Unit temperatures[] = {{"C", " (C)"}, {"F", " (F)", 9, 5}};
constexpr Unit humidities[] = {{"%", ""}};
constexpr Unit dates[] = {{"Standard", ""}, {"mS", ""}};
// Counting down must stay at position 1, as UnitIndex has it.
constexpr Unit loops[] = {{"Count up", ""}, {"Count down", ""}};
// Three groups of four, by mass, area and volume, with the same order of charges in each, to fit
// UnitsPerDivisor. Position 5, mAh/cm2, lies in group 5 / 4 = 1. The factors scale the charge
// alone.
constexpr Unit specificCapacities[] = {{"Ah/g", " (Ah/g)"},
                                       {"mAh/g", " (mAh/g)", milli},
                                       {"uAh/g", " (uAh/g)", micro},
                                       {"C/g", " (C/g)", perHour},
                                       {"Ah/cm2", " (Ah/cm2)"},
                                       {"mAh/cm2", " (mAh/cm2)", milli},
                                       {"uAh/cm2", " (uAh/cm2)", micro},
                                       {"C/cm2", " (C/cm2)", perHour},
                                       {"Ah/cm3", " (Ah/cm3)"},
                                       {"mAh/cm3", " (mAh/cm3)", milli},
                                       {"uAh/cm3", " (uAh/cm3)", micro},
                                       {"C/cm3", " (C/cm3)", perHour}};

} // namespace

// Entries that measure the same thing share a list. The spans point at arrays that last as long as
// the program, so a caller may keep the result. An entry that isn't listed gets an empty span, for
// which no unit is in range.
std::span<const Unit> unitsOf(int index)
{
    using namespace entry;
    static constexpr std::pair<int, std::span<const Unit>> lists[] = {{TestTime, times},
                                                                      {StepTime, times},
                                                                      {Capacity, capacities},
                                                                      {HCAHr, capacities},
                                                                      {Energy, energies},
                                                                      {HCWHr, energies},
                                                                      {Current, currents},
                                                                      {Voltage, voltages},
                                                                      {Power, powers},
                                                                      {WF, waveforms},
                                                                      {ACImpedance, resistances},
                                                                      {DCIR, resistances},
                                                                      {Resistance, resistances},
                                                                      {ESR, resistances},
                                                                      {Conductivity, conductivities},
                                                                      {EVTemp, temperatures},
                                                                      {EVHum, humidities},
                                                                      {DPT, dates},
                                                                      {Loop, loops},
                                                                      {SpecCapacity, specificCapacities}};
    for (const auto &[owner, units] : lists) {
        if (owner == index)
            return units;
    }
    return {};
}

// The flags are the last range of the catalogue, so one comparison shuts them all out, while the
// variables before them do take a format.
bool takesFormat(int index)
{
    using namespace entry;
    constexpr int fixed[] = {Mode, ESCode, DPT, DigitalIO, IRange, SubRoutine, Loop};
    return index < FirstFlag && std::ranges::count(fixed, index) == 0;
}

Look withUnit(Look look, int index, int unit)
{
    const bool isTime = index == entry::TestTime || index == entry::StepTime;
    // Cutting at the first space removes the suffix of an earlier pick, so that suffixes don't
    // pile up: "Capacity (AHr)" with unit 1 is cut to "Capacity" and becomes "Capacity (mAHr)".
    // The times have a second word, which is put back: "Test Time (Hr)" becomes "Test Time".
    look.heading = look.heading.section(u' ', 0, 0) + (isTime ? " Time" : "");
    // Stops -1 and any other position outside the list before it is used as an index below. The
    // heading then has no suffix and the format is left alone.
    if (unit < 0 || unit >= std::ssize(unitsOf(index)))
        return look;
    // These names already end in their first unit, so HC-AHr stays as it is with unit 0 and
    // becomes "HC-AHr (mAHr)" with unit 1.
    const bool nameTellsUnit = unit == 0 && (index == entry::HCAHr || index == entry::HCWHr);
    if (!nameTellsUnit)
        look.heading += unitsOf(index)[unit].suffix;
    // The clock format doesn't suit a count of hours or minutes, so the unit decides the format
    // here: 5400 s in hours is written as 1.5. For other entries the user's format survives.
    if (isTime)
        look.format = unit == StandardUnit ? standardTimeFormat : "#,##0.##";
    return look;
}

} // namespace viewer
