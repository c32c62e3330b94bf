/*
 * Describes the columns of the end voltage windows and derives from the user's units what the
 * reading and the grid need. complete() has to run before dischargeOptions() and before values are
 * scaled, since it replaces voltages that give no end voltages and sets the scales. The two key
 * tables differ only in the cycle choice.
 */
#include "datamgmt/statistics/endvoltages/endvoltagesettings.h"

namespace datamgmt {
namespace {

constexpr ColumnKind columnKinds[] = {
    {"LTime", "Load Time", nullptr, true},  {"TTime", "Test Time", nullptr, false},
    {"STime", "Step Time", nullptr, false}, {"Cycl", "Cycle", nullptr, true},
    {"C", "Capacity", nullptr, true},       {"Ctot", "Tot. Capacity", nullptr, true},
    {"E", "Energy", nullptr, false},        {"Etot", "Tot. Energy", nullptr, false},
    {"PCnt", "Pulses", nullptr, false},
};
constexpr EndVoltageKind valueKinds[] = {
    {EndVoltageKind::Time, &TData::LoadTime},   {EndVoltageKind::Time, &TData::TestTime},
    {EndVoltageKind::Time, &TData::StepTime},   {EndVoltageKind::Unscaled, &TData::Cycle},
    {EndVoltageKind::Charge, &TData::Capacity}, {EndVoltageKind::Charge, &TData::TotCapacity},
    {EndVoltageKind::Charge, &TData::Energy},   {EndVoltageKind::Charge, &TData::TotEnergy},
    {EndVoltageKind::Unscaled, &TData::PCount},
};
// CurveType is the index into valueKinds, so a new kind needs the same place in both tables; only
// their lengths are compared here.
static_assert(std::size(columnKinds) == std::size(valueKinds));

// Of a minute. Chart files hold it as it is rounded here.
float timeFactor(int TimeBase)
{
    switch (TimeBase) {
    case EndVoltageOptions::Seconds:
        return 60;
    case EndVoltageOptions::Hours:
        return 1 / 60.0F;
    case EndVoltageOptions::Days:
        return 1 / 1440.0F;
    // Minutes, and also DaysAndClock, whose text is made from minutes.
    default:
        return 1;
    }
}

} // namespace

EndVoltageSettings::EndVoltageSettings() : StatisticsSettings(columnKinds)
{
    hidesNegativeMax = true;
}

void EndVoltageSettings::complete()
{
    const EndVoltageOptions first;
    // The step is replaced first, as this may already be enough to keep the user's HiEndV.
    if (!givesEndVoltages(HiEndV, EndVStep))
        EndVStep = first.EndVStep;
    if (!givesEndVoltages(HiEndV, EndVStep))
        HiEndV = first.HiEndV;
    if (TimeBase > DaysAndClock)
        TimeBase = Minutes;
    // Replaces the scales that time and charge columns had before; unscaled columns keep theirs.
    for (TColumnSettings &column : ColumnSettings) {
        const EndVoltageKind::Unit unit = endVoltageKind(column).unit;
        if (unit == EndVoltageKind::Time)
            column.YScale = timeFactor(TimeBase);
        else if (unit == EndVoltageKind::Charge)
            column.YScale = unitFactor();
    }
}

double EndVoltageSettings::unitFactor() const
{
    // ShowMilli wins if both are set: 2 Ah then show as 2000.
    return ShowMilli ? 1e3 : ShowMicro ? 1e6 : 1;
}

DischargeOptions EndVoltageSettings::dischargeOptions(bool UseTimeStamp) const
{
    DischargeOptions options{.ShowCycle = ShowCycle, .ShowPCycle = ShowPCycle, .UseTimeStamp = UseTimeStamp};
    // 1.5 V in steps of 0.5 V give 3 + 1 = 4 end voltages: 1.5, 1, 0.5 and 0. A ratio of -1 or
    // below gives none.
    const int count = int(std::max(double(HiEndV) / EndVStep, -1.0)) + 1;
    // Each one is counted from HiEndV, so that rounding errors do not add up from step to step.
    for (int i = 0; i < count; ++i)
        options.endVoltages.push_back(float(HiEndV - double(i) * EndVStep));
    return options;
}

const EndVoltageKind &endVoltageKind(const TColumnSettings &column)
{
    return valueKinds[column.CurveType];
}

const KeyTable<EndVoltageSettings> &endVoltageKeys(EndVoltageWindow window)
{
    static const auto [ofDatabase, ofPrimary] = [] {
        KeyTable<EndVoltageSettings> database = firstStatisticsKeys<EndVoltageSettings>();
        database.add(
            "ShowOCV_CCV", [](auto &s) -> auto & { return s.ShowOCV_CCV; });
        database.add(
            "TimeBase", [](auto &s) -> auto & { return s.TimeBase; });
        database.add(
            "HiEndV", [](auto &s) -> auto & { return s.HiEndV; });
        database.add(
            "EndVStep", [](auto &s) -> auto & { return s.EndVStep; });
        // Copied once the common keys are in, so the two keys added below do not get into the
        // database window's table.
        KeyTable<EndVoltageSettings> primary = database;
        primary.add(
            "ShowCycle", [](auto &s) -> auto & { return s.ShowCycle; });
        primary.add(
            "ShowPCycle", [](auto &s) -> auto & { return s.ShowPCycle; });
        return std::pair(database, primary);
    }();
    return window == EndVoltageWindow::Primary ? ofPrimary : ofDatabase;
}

} // namespace datamgmt
