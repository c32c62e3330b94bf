/*
 * Holds the catalogue that cycle charts work from: the curves with their names and quantities, the
 * units offered on the y and x axes, and the units known for auxiliary inputs. The tables are
 * constant, and the functions hand out spans of them or references into them, so callers may keep
 * these. Places matter: infoOf() uses a curve's enum value as an index, and axis settings refer to
 * a unit by its index. cycleCurveOf(), cycleXChoice() and auxUnitOf() answer unknown input with a
 * fallback instead of failing.
 */
#include "datamgmt/cycles/catalogue/cyclecurves.h"

#include "platform/texts/text.h"

#include <algorithm>

namespace datamgmt {

using enum CycleCurve;
using Q = CycleQuantity;

namespace {

// The charge flag decides which half-cycles give a curve its points: Dcoef and Deff take them at
// charges, Ccoef and Ceff at discharges, as do the DCIR and AC rows, FADR and DCRES. Fields left
// out at the end of a row take their default; without a specific heading, a table keeps the plain
// one. The code, second in the row, stands in saved charts, so under another spelling they would
// no longer find their curve.
constexpr CycleCurveInfo curves[] = {
    {CC, "CC", "Charge capacity", "CC of ", true, Q::Capacity, "Ch. Cap.", "ChgCap", "Ch. S. Cap."},
    {DC, "DC", "Discharge capacity", "DC of ", false, Q::Capacity, "Dis. Cap.", "DisCap", "Dis. S. Cap."},
    {CE, "CE", "Charge energy", "CE of ", true, Q::Energy, "Ch. E.", "Chg E", "Ch. S.E."},
    {DE, "DE", "Discharge energy", "DE of ", false, Q::Energy, "Dis. E.", "Dis E", "Dis. S.E."},
    {CV, "CV", "Charge mean voltage", "CV of ", true, Q::Voltage, "Ch. mean V", "Chg mean V"},
    {DV, "DV", "Discharge mean voltage", "DV of ", false, Q::Voltage, "Dis. mean V", "Dis mean V"},
    {CP, "CP", "Charge mean power", "CP of ", true, Q::Power, "Ch. mean P", "Chg mean P", "Ch. mean S.P."},
    {DP, "DP", "Discharge mean power", "DP of ", false, Q::Power, "Dis. mean P", "Dis mean P",
     "Dis. mean S.P."},
    {CTT, "CTT", "Charge total time", "CTT of ", true, Q::Time, "Ch. tot. T", "Chg Tot T"},
    {DTT, "DTT", "Discharge total time", "DTT of ", false, Q::Time, "Dis. tot. T", "Dis Tot T"},
    {CAT, "CAT", "Charge active time", "CAT of ", true, Q::Time, "Ch. act. T", "Chg Act T"},
    {DAT, "DAT", "Discharge active time", "DAT of ", false, Q::Time, "Dis. act. T", "Dis Act T"},
    {CV0, "CV0", "V at end of charge", "CV0 of ", true, Q::Voltage, "V end of Ch.", "Chg V0"},
    {DV0, "DV0", "V at end of discharge", "DV0 of ", false, Q::Voltage, "V end of Dis.", "Dis V0"},
    {CI0, "CI0", "I at end of charge", "CI0 of ", true, Q::Current, "I end of Ch.", "Chg I0",
     "S.I end of Ch."},
    {DI0, "DI0", "I at end of discharge", "DI0 of ", false, Q::Current, "I end of Dis.", "Dis I0",
     "S.I end of Dis."},
    {CV1, "CV1", "V at 1st T-rest charge", "CV1 of ", true, Q::Voltage, "V 1st rest Ch.", "Chg V1"},
    {DV1, "DV1", "V at 1st T-rest discharge", "DV1 of ", false, Q::Voltage, "V 1st rest Dis.", "Dis V1"},
    {CV2, "CV2", "V at last T-rest charge", "CV2 of ", true, Q::Voltage, "V last rest Ch.", "Chg V2"},
    {DV2, "DV2", "V at last T-rest discharge", "DV2 of ", false, Q::Voltage, "V last rest Dis.", "Dis V2"},
    {CR1, "CR1", "R at 1st T-rest charge", "CR1 of ", true, Q::Resistance, "R 1st rest Ch.", "Chg R1",
     "S.R 1st rest Ch."},
    {DR1, "DR1", "R at 1st T-rest discharge", "DR1 of ", false, Q::Resistance, "R 1st rest Dis.", "Dis R1",
     "S.R 1st rest Dis."},
    {CR2, "CR2", "R at last T-rest charge", "CR2 of ", true, Q::Resistance, "R last rest Ch.", "Chg R2",
     "S.R last rest Ch."},
    {DR2, "DR2", "R at last T-rest discharge", "DR2 of ", false, Q::Resistance, "R last rest Dis.", "Dis R2",
     "S.R last rest Dis."},
    {Dcoef, "Dcoef", "Discharge coefficient", "Dcoef of ", true, Q::Ratio, "Dis coeff.", "Dis Coef", nullptr,
     "Dis. coefficient"},
    {Deff, "Deff", "Discharge efficiency", "Deff of ", true, Q::Ratio, "Dis eff.", "Dis Eff", nullptr,
     "Dis efficiency"},
    {CFPR, "CFPR", "Chg. 1st pulse R", "CFPR of ", true, Q::Resistance, "Ch 1st Pulse R", "Chg. 1st pulse R",
     "Ch 1st Pulse S.R"},
    {DFPR, "DFPR", "Dis. 1st pulse R", "DFPR of ", false, Q::Resistance, "Dis 1st Pulse R",
     "Dis. 1st pulse R", "Dis 1st Pulse S.R"},
    {CMPR, "CMPR", "Chg. mean pulse R", "CMPR of ", true, Q::Resistance, "Ch mean Pulse R",
     "Chg. mean pulse R", "Ch mean Pulse S.R"},
    {DMPR, "DMPR", "Dis. mean pulse R", "DMPR of ", false, Q::Resistance, "Dis mean Pulse R",
     "Dis. mean pulse R", "Dis mean Pulse S.R"},
    {CLPR, "CLPR", "Chg. last pulse R", "CLPR of ", true, Q::Resistance, "Ch last Pulse R",
     "Chg. last pulse R", "Ch last Pulse S.R"},
    {DLPR, "DLPR", "Dis. last pulse R", "DLPR of ", false, Q::Resistance, "Dis last Pulse R",
     "Dis. last pulse R", "Dis last Pulse S.R"},
    {MCI, "MCI", "Chg. mean current", "MCI of ", true, Q::Current, "Ch mean I", "Chg. mean I", "Ch. mean S.I",
     "Chg. mean I"},
    {MDI, "MDI", "Dis. mean current", "MDI of ", false, Q::Current, "Dis mean I", "Dis. mean I",
     "Dis mean S.I", "Dis. mean I"},
    {MCR, "MCR", "Chg. mean R", "MCR of ", true, Q::Resistance, "Ch mean R", "Chg. mean R", "Ch. mean S.R."},
    {MDR, "MDR", "Dis. mean R", "MDR of ", false, Q::Resistance, "Dis mean R", "Dis. mean R",
     "Dis. mean S.R."},
    {MCS, "MCS", "Chg. mean cond.", "MCS of ", true, Q::Conductivity, "Ch m cond", "Chg. mean Cond",
     "Ch. m. S.Cond.", "Chg. mean cond"},
    {MDS, "MDS", "Dis. mean cond.", "MDS of ", false, Q::Conductivity, "Dis m cond", "Dis. mean Cond",
     "Dis. m. S.Cond.", "Dis. mean cond"},
    {CF, "CF", "Chg. capacitance", "CF of ", true, Q::Capacitance, "Ch m F", "Chg. capacitance", "Ch m F"},
    {DF, "DF", "Dis. capacitance", "DF of ", false, Q::Capacitance, "Dis m F", "Dis. capacitance", "Dis m F"},
    {Ccoef, "Ccoef", "Charge coefficient", "Ccoef of ", false, Q::Ratio, "Ch coeff.", "Chg Coef", nullptr,
     "Chg coefficient"},
    {Ceff, "Ceff", "Charge efficiency", "Ceff of ", false, Q::Ratio, "Ch eff.", "Chg Eff", nullptr,
     "Chg efficiency"},
    {FDCIR, "FDCIR", "First DCIR", "1st DCIR of ", false, Q::Resistance, "1st DCIR", "1st DCIR", "1st S.DCIR",
     "1st DCIR"},
    {MDCIR, "MDCIR", "Mean DCIR", "Mean DCIR of ", false, Q::Resistance, "Mean DCIR", "Mean DCIR",
     "Mean S.DCIR"},
    {LDCIR, "LDCIR", "Last DCIR", "Last DCIR of ", false, Q::Resistance, "Last DCIR", "Last DCIR",
     "Last S.DCIR"},
    {FACIMP, "FACIMP", "First AC imp.", "1st ACimp of ", false, Q::Resistance, "1st AC imp", "1st AC imp",
     "1st S. AC Imp", "1st AC imp"},
    {MACIMP, "MACIMP", "Mean AC imp.", "Mean ACimp of ", false, Q::Resistance, "Mean AC imp", "Mean AC imp",
     "Mean S. AC Imp", "Mean AC imp"},
    {LACIMP, "LACIMP", "Last AC imp.", "Last ACimp of ", false, Q::Resistance, "Last AC imp", "Last AC imp",
     "Last S. AC Imp", "Last AC imp"},
    {FADR, "FADR", "Fade rate", "Fade rate of ", false, Q::Ratio, "Fade rate", "Fade rate"},
    {DCRES, "DCRES", "DC resistance", "DC R of ", false, Q::Resistance, "DC resistance", "DC resistance"},
};

// Checked during compilation, because infoOf() indexes without a search: were DC put before CC,
// each would answer for the other. The last test ties the number of rows to VARiable, so a curve
// added to the enum before it needs a row here.
constexpr bool hasRowOfEach()
{
    for (size_t place = 0; place < std::size(curves); ++place) {
        if (curves[place].curve != CycleCurve(place) || !curves[place].statistic)
            return false;
    }
    return CycleCurve(std::size(curves)) == VARiable;
}
static_assert(hasRowOfEach(), "A whole row for each curve, in the order of CycleCurve");

// Behind their name, prefix and heading stands a number.
constexpr CycleCurveInfo numbered[] = {
    {VARiable, "VARiable", "VAR", "VAR", false, Q::Arbitrary, "VAR", nullptr},
    {AV, "AV", "V AUX", " V of ", false, Q::Voltage, "AUX", nullptr},
    {AT, "AT", "T AUX", " T of ", false, Q::Temperature, "AUX", nullptr},
    {AP, "AP", "P AUX", " P of ", false, Q::Pressure, "AUX", nullptr},
    {AZ, "AZ", "? AUX", " ? of ", false, Q::None, "AUX", nullptr},
    {A0, "A0", "", "", false, Q::None, "AUX", nullptr},
    {AI, "AI", "I AUX", " I of ", false, Q::Current, "AUX", nullptr},
};

// Pressures are kept in kPa. The same constant serves taking in and showing, so that a value comes
// back as it went in: 10 PSI is taken in as 10 * 6.895 = 68.95 and shown as 68.95 / 6.895 = 10.
constexpr double kPaPerBar = 101.325, kPaPerPsi = 6.895;

// A value is shown as value * scale + offset, so 25 becomes 25 * 1.8 + 32 = 77 under
// Temperature/degF. Rows without a factor name the unit that values are kept in, for times the
// minute: 90 becomes 5400 under Time/s and 1.5 under Time/h. Settings hold the index of a row, so
// a row put in between would change the unit for those that refer to later ones.
constexpr CycleYChoice YChoices[] = {
    {"Capacity/Ah", Q::Capacity},
    {"Capacity/mAh", Q::Capacity, 1000},
    {"Capacity/C", Q::Capacity, 3600},
    {"Energy/Wh", Q::Energy},
    {"Energy/mWh", Q::Energy, 1000},
    {"Power/W", Q::Power},
    {"Power/mW", Q::Power, 1000},
    {"Voltage/V", Q::Voltage},
    {"Current/A", Q::Current},
    {"Current/mA", Q::Current, 1000},
    {"Resistance/Ohm", Q::Resistance},
    {"Resistance/mOhm", Q::Resistance, 1000},
    {"Time/s", Q::Time, 60},
    {"Time/min", Q::Time},
    {"Time/h", Q::Time, 1.0 / 60},
    {"Ratio", Q::Ratio},
    {"Ratio/%", Q::Ratio, 100},
    {"Conductivity/S", Q::Conductivity},
    {"Conductivity/mS", Q::Conductivity, 1000},
    {"Conductivity/uS", Q::Conductivity, 1e6},
    {"Capacitance/F", Q::Capacitance},
    {"Capacitance/mF", Q::Capacitance, 1000},
    {"Capacitance/uF", Q::Capacitance, 1e6},
    {"Current/uA", Q::Current, 1e6},
    {"Capacity/uAh", Q::Capacity, 1e6},
    {"Energy/uWh", Q::Energy, 1e6},
    {"Arbitrary/VAR", Q::Arbitrary},
    {"Temperature/degC", Q::Temperature},
    {"Temperature/degF", Q::Temperature, 1.8, 32},
    {"Temperature/K", Q::Temperature, 1, 273.15},
    {"Pressure/Bar", Q::Pressure, 1 / kPaPerBar},
    {"Pressure/kPa", Q::Pressure},
    {"Pressure/PSI", Q::Pressure, 1 / kPaPerPsi},
};

using X = CycleXQuantity;
// Times start from hours here, not from minutes as on the y axis: 36 becomes 1.5 under Time/d. The
// first row is what cycleXChoice() falls back to. New rows belong at the end, as settings hold the
// index.
constexpr CycleXChoice XChoices[] = {
    {"Cycle no.", X::CycleNumber},     {"Time/h", X::Time},
    {"Time/min", X::Time, 60},         {"Time/s", X::Time, 3600},
    {"Capacity/Ah", X::Capacity},      {"Capacity/mAh", X::Capacity, 1000},
    {"Capacity/C", X::Capacity, 3600}, {"Energy/Wh", X::Energy},
    {"Energy/mWh", X::Energy, 1000},   {"Power/W", X::Power},
    {"Power/mW", X::Power, 1000},      {"Voltage/V", X::Voltage},
    {"Current/A", X::Current},         {"Current/mA", X::Current, 1000},
    {"Time/d", X::Time, 1.0 / 24},
};

// These go the other way from YChoices, from the unit of an input to the one values are kept in.
// The F row gives degrees Celsius if its offset is added before scaling: (77 - 32) / 1.8 = 25. The
// texts are in capitals because auxUnitOf() compares capitals, so MV and MA stand for mV and mA,
// as their 1e-3 shows.
constexpr AuxUnit auxUnits[] = {
    {"V", AV},
    {"MV", AV, 1e-3},
    {"A", AI},
    {"MA", AI, 1e-3},
    {"C", AT},
    {"F", AT, 1 / 1.8, -32},
    {"KPA", AP},
    {"BAR", AP, kPaPerBar},
    {"PSI", AP, kPaPerPsi},
};
constexpr AuxUnit otherUnit{"", AZ};

} // namespace

std::span<const CycleCurveInfo> cycleCurves()
{
    return curves;
}

const CycleCurveInfo &infoOf(CycleCurve curve)
{
    // Curves with a number have a table of their own, counted from VARiable, which is its row 0.
    // Its rows must follow the order of CycleCurve as well.
    if (curve >= VARiable)
        return numbered[size_t(curve) - size_t(VARiable)];
    return curves[size_t(curve)];
}

CycleCurve cycleCurveOf(QStringView code)
{
    // VARiable isn't in the table searched below. Nor are the codes of the inputs, so AV is
    // answered with CC, like a code that doesn't exist.
    if (code == QLatin1StringView("VARiable"))
        return VARiable;
    const auto found = std::ranges::find_if(
        curves, [&](const CycleCurveInfo &info) { return code == QLatin1StringView(info.code); });
    return found == std::end(curves) ? CC : found->curve;
}

std::span<const CycleYChoice> cycleYChoices()
{
    return YChoices;
}

std::span<const CycleXChoice> cycleXChoices()
{
    return XChoices;
}

const CycleXChoice &cycleXChoice(size_t index)
{
    // An index beyond the table gives the cycle number instead of reading past the end.
    return XChoices[index < std::size(XChoices) ? index : 0];
}

const AuxUnit &auxUnitOf(const QString &text)
{
    const QString unit = platform::trim(text).toUpper();
    // Case and surrounding blanks don't matter, so mV is found as MV and gives AV with 1e-3. A
    // unit that isn't listed gives otherUnit, which makes the input an AZ, a curve without a
    // quantity.
    const auto found = std::ranges::find_if(
        auxUnits, [&](const AuxUnit &known) { return unit == QLatin1StringView(known.text); });
    return found == std::end(auxUnits) ? otherUnit : *found;
}

} // namespace datamgmt
