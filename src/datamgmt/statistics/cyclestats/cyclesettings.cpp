#include "datamgmt/statistics/cyclestats/cyclesettings.h"

namespace datamgmt {
namespace {

constexpr ColumnKind cycleKinds[] = {
    {"CC", "   ChgCap", "Charge capacity", false},
    {"DC", "   DisCap", "Discharge capacity", true},
    {"CE", "   Chg E", "Charge energy", false},
    {"DE", "   Dis E", "Discharge energy", true},
    {"CV", "   Chg mean V", "Charge mean voltage", false},
    {"DV", "   Dis mean V", "Discharge mean voltage", false},
    {"CP", "   Chg mean P", "Charge mean power", false},
    {"DP", "   Dis mean P", "Discharge mean power", false},
    {"CTT", "   Chg Tot T", "Charge total time", false},
    {"DTT", "   Dis Tot T", "Discharge total time", false},
    {"CAT", "   Chg Act T", "Charge active time", false},
    {"DAT", "   Dis Act T", "Discharge active time", false},
    {"CV0", "   Chg V0", "V at end of charge", false},
    {"DV0", "   Dis V0", "V at end of discharge", false},
    {"CI0", "   Chg I0", "I at end of charge", false},
    {"DI0", "   Dis I0", "I at end of discharge", false},
    {"CV1", "   Chg V1", "V at 1st T-rest charge", false},
    {"DV1", "   Dis V1", "V at 1st T-rest discharge", false},
    {"CV2", "   Chg V2", "V at last T-rest charge", false},
    {"DV2", "   Dis V2", "V at last T-rest discharge", false},
    {"CR1", "   Chg R1", "R at 1st T-rest charge", false},
    {"DR1", "   Dis R1", "R at 1st T-rest discharge", false},
    {"CR2", "   Chg R2", "R at last T-rest charge", false},
    {"DR2", "   Dis R2", "R at last T-rest discharge", false},
    {"Dcoef", "   Dis Coef", "Dis. coefficient", false},
    {"Deff", "   Dis Eff", "Dis efficiency", false},
    {"CFPR", "   Chg. 1st pulse R", "Chg. 1st pulse R", false},
    {"DFPR", "   Dis. 1st pulse R", "Dis. 1st pulse R", false},
    {"CMPR", "   Chg. mean pulse R", "Chg. mean pulse R", false},
    {"DMPR", "   Dis. mean pulse R", "Dis. mean pulse R", false},
    {"CLPR", "   Chg. last pulse R", "Chg. last pulse R", false},
    {"DLPR", "   Dis. last pulse R", "Dis. last pulse R", false},
    {"MCI", "   Chg. mean I", "Chg. mean I", false},
    {"MDI", "   Dis. mean I", "Dis. mean I", false},
    {"MCR", "   Chg. mean R", "Chg. mean R", false},
    {"MDR", "   Dis. mean R", "Dis. mean R", false},
    {"MCS", "   Chg. mean Cond", "Chg. mean cond", false},
    {"MDS", "   Dis. mean Cond", "Dis. mean cond", false},
    {"CF", "   Chg. capacitance", "Chg. capacitance", false},
    {"DF", "   Dis. capacitance", "Dis. capacitance", false},
    {"Ccoef", "   Chg Coef", "Chg coefficient", false},
    {"Ceff", "   Chg Eff", "Chg efficiency", false},
    {"FDCIR", "   1st DCIR", "1st DCIR", false},
    {"MDCIR", "   Mean DCIR", "Mean DCIR", false},
    {"LDCIR", "   Last DCIR", "Last DCIR", false},
    {"FACIMP", "   1st AC imp", "1st AC imp", false},
    {"MACIMP", "   Mean AC imp", "Mean AC imp", false},
    {"LACIMP", "   Last AC imp", "Last AC imp", false},
    {"FADR", "   Fade rate", "Fade rate", false},
    {"DCRES", "   DC resistance", "DC resistance", false},
};

} // namespace

CycleStatisticsSettings::CycleStatisticsSettings() : StatisticsSettings(cycleKinds) {}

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
