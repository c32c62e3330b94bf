#pragma once

#include <QString>

#include <span>

// What a cycle chart can show. Chart files keep the names of the curves, their order, and the indexes of the
// quantities, so the lists only grow at their end.
namespace datamgmt {

enum class CycleCurve : quint8 {
    CC,
    DC,
    CE,
    DE,
    CV,
    DV,
    CP,
    DP,
    CTT,
    DTT,
    CAT,
    DAT,
    CV0,
    DV0,
    CI0,
    DI0,
    CV1,
    DV1,
    CV2,
    DV2,
    CR1,
    DR1,
    CR2,
    DR2,
    Dcoef,
    Deff,
    CFPR,
    DFPR,
    CMPR,
    DMPR,
    CLPR,
    DLPR,
    MCI,
    MDI,
    MCR,
    MDR,
    MCS,
    MDS,
    CF,
    DF,
    Ccoef,
    Ceff,
    FDCIR,
    MDCIR,
    LDCIR,
    FACIMP,
    MACIMP,
    LACIMP,
    FADR,
    DCRES,
    VARiable, // a user variable
    AV,       // an auxiliary input: a voltage,
    AT,       // a temperature,
    AP,       // a pressure,
    AZ,       // something else, which no axis shows,
    A0,       // none,
    AI,       // or a current
};

enum class CycleQuantity {
    Capacity,
    Energy,
    Power,
    Voltage,
    Current,
    Resistance,
    Time,
    Ratio,
    Conductivity,
    Capacitance,
    Arbitrary,
    Temperature,
    Pressure,
    None,
};

struct CycleCurveInfo {
    CycleCurve curve;
    const char *code; // in chart files
    const char *name; // in lists; its legend is `prefix` and the file
    const char *prefix;
    bool ofCharge; // taken from the charges, the others from all other half-cycles
    CycleQuantity quantity;
    const char *heading;                   // in tables
    const char *statistic;                 // its legend in the cycle statistics
    const char *specificHeading = nullptr; // in tables of specific values; those without one never are
    const char *statisticName = nullptr;   // in the options of the statistics; `name` without one
};
// The values that every half-cycle has, in their order in lists.
std::span<const CycleCurveInfo> cycleCurves();
inline constexpr int mostVariables = 50, mostAuxInputs = 256;

const CycleCurveInfo &infoOf(CycleCurve curve);
// By its code in a chart file; CC for any other text.
CycleCurve cycleCurveOf(QStringView code);

// A choice for a Y axis. Values come in Ah, Wh, W, V, A, ohm, min, S, F, degrees Celsius and kPa.
struct CycleYChoice {
    const char *title;
    CycleQuantity quantity;
    double YScale = 1, YOffset = 0;
};
std::span<const CycleYChoice> cycleYChoices();

enum class CycleXQuantity { CycleNumber, Time, Capacity, Energy, Power, Voltage, Current };
struct CycleXChoice {
    const char *title;
    CycleXQuantity quantity;
    double XScale = 1; // of hours, Ah, Wh, W, V and A
};
std::span<const CycleXChoice> cycleXChoices();
const CycleXChoice &cycleXChoice(size_t index); // the first where a chart file has one that isn't there

// An auxiliary input by its unit: the curve that it gives, and its value in that curve's unit.
struct AuxUnit {
    const char *text;
    CycleCurve curve;
    double factor = 1, offset = 0; // of (value + offset) * factor
};
const AuxUnit &auxUnitOf(const QString &text);

} // namespace datamgmt
