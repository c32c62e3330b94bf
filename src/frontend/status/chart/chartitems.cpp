/*
 * Tells what can be drawn for a channel, on which kind of axis, and in which channel states.
 * chartItemsOf builds the list, with kindOfUnit choosing the kind of each auxiliary input.
 * ChartView uses an item's position in that list to identify its curve, so the order has to be the
 * same at each call.
 */
#include "frontend/status/chart/chartitems.h"

#include "frontend/startup/state/state.h"
#include "frontend/status/values/peek.h"
#include "platform/texts/text.h"

namespace frontend {
namespace {

using enum CurveKind;

// Inputs beyond this number are not offered. The width of the lists in ChartView is measured with
// a text that contains 48.
constexpr int mostAuxItems = 48;

CurveKind kindOfUnit(const QString &unit)
{
    // The keys are in capitals because the unit is trimmed and capitalised before the search: "
    // mV" is found as "MV" and has the same kind as "V".
    static const std::map<QString, CurveKind> kinds = {
        {"V", Voltage},    {"MV", Voltage}, {"A", Current}, {"MA", Current}, {"C", Celsius},
        {"F", Fahrenheit}, {"K", Kelvin},   {"BAR", Bar},   {"PSI", Psi},    {"KPA", KiloPascal}};
    const auto found = kinds.find(platform::trim(unit).toUpper());
    // An unknown or empty unit is no error; it gets the general kind.
    return found == kinds.end() ? Arbitrary : found->second;
}

} // namespace

std::vector<ChartItem> chartItemsOf(int channel)
{
    std::vector<ChartItem> items = {{"Voltage", Voltage},        {"Current", Current},   {"Power", Power},
                                    {"Resistance", Resistance},  {"Capacity", Capacity}, {"Energy", Energy},
                                    {"Diff. Cap.", DiffCapacity}};
    const std::vector<AuxInput> inputs = auxInputsOf(channel);
    for (int index = 0; index < std::min(int(inputs.size()), mostAuxItems); ++index) {
        const auto &[number, unit] = inputs[index];
        // The text counts from 1 and AuxIndex from 0: the second input, with number 7 and unit
        // "C", reads "Aux [C] 2/ 7" and has AuxIndex 1. The numbers are filled in before the unit
        // is joined, so a percent sign in the unit can't be taken for a placeholder.
        items.push_back(
            {"Aux [" + unit + QString("] %1/ %2").arg(index + 1).arg(number), kindOfUnit(unit), index});
    }
    return items;
}

QString axisTitle(CurveKind kind)
{
    static const std::map<CurveKind, QString> titles = {{None, ""},
                                                        {Voltage, "Voltage [V]"},
                                                        {Current, "Current [A]"},
                                                        {Power, "Power [W]"},
                                                        {Capacity, "Capacity [Ah]"},
                                                        {Energy, "Energy [Wh]"},
                                                        {Resistance, "Resistance [Ohm]"},
                                                        {DiffCapacity, "Diff. Cap. [Ah/V]"},
                                                        {Celsius, "Temperature [degC]"},
                                                        {Fahrenheit, "Temperature  [degF]"},
                                                        {Kelvin, "Temperature  [K]"},
                                                        {Bar, "Pressure [Bar]"},
                                                        {Psi, "Pressure [PSI]"},
                                                        {KiloPascal, "Pressure [kPa]"},
                                                        {Arbitrary, "Arbitrary"}};
    // Throws for a kind that isn't in the map, so a new CurveKind needs a title too.
    return titles.at(kind);
}

bool isByMass(CurveKind kind)
{
    // Differential capacity belongs here because it is a capacity per volt.
    return kind == Capacity || kind == Energy || kind == DiffCapacity;
}

// In the other states, ChartView adds no curve and shows no item as ticked.
bool isChartable(int channel)
{
    switch (stateOf(channel)) {
    case ChannelState::Active:
    case ChannelState::Suspended:
    case ChannelState::Completed:
    case ChannelState::Waiting:
    case ChannelState::EDA:
    case ChannelState::RemoteMaintenance:
        return true;
    default:
        return false;
    }
}

} // namespace frontend
