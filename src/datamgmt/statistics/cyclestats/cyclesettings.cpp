/*
 * Builds the column set and the key table of the cycle window, each once on first use, from
 * cycleCurves() and the keys that statistics settings share. The constructor hands the columns to
 * its base, while the key table ties stored names to the fields of whichever settings object is
 * read or written.
 */
#include "datamgmt/statistics/cyclestats/cyclesettings.h"

namespace datamgmt {
namespace {

const std::vector<ColumnKind> &cycleKinds()
{
    // Keeps the order of cycleCurves(), because the window uses a column's CurveType as an index
    // into that list.
    static const std::vector<ColumnKind> kinds = [] {
        using enum CycleCurve;
        std::vector<ColumnKind> made;
        for (const CycleCurveInfo &each : cycleCurves()) {
            const char *name = each.statisticName ? each.statisticName : each.name;
            made.push_back({each.code, each.statistic, name, each.curve == DC || each.curve == DE});
        }
        return made;
    }();
    return kinds;
}

} // namespace

CycleStatisticsSettings::CycleStatisticsSettings() : StatisticsSettings(cycleKinds()) {}

const KeyTable<CycleStatisticsSettings> &cycleStatisticsKeys()
{
    static const KeyTable<CycleStatisticsSettings> keys = [] {
        KeyTable<CycleStatisticsSettings> made = firstStatisticsKeys<CycleStatisticsSettings>();
        made.add(
            "XCapRangeStr", [](auto &s) -> auto & { return s.XCapRangeStr; });
        made.add(
            "DCResStep", [](auto &s) -> auto & { return s.DCResStep; });
        made.add(
            "FadeRateInitCyc", [](auto &s) -> auto & { return s.FadeRateInitCyc; });
        made.add(
            "ShowPCycle", [](auto &s) -> auto & { return s.ShowPCycle; });
        return made;
    }();
    return keys;
}

} // namespace datamgmt
