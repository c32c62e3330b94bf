#pragma once

#include "datamgmt/core/content/chartcontent.h"

#include <span>

// What a time chart can show, as tables.
namespace datamgmt {

// Those before AV are one of each in a file, in the order of its list of curves.
enum class TimeCurve {
    V,
    I,
    PR, // pulse resistance
    CC, // capacity
    E,  // energy
    DC, // differential capacity
    Vref,
    P,
    R,
    S,
    ESR,
    ACZ,
    FPV, // of a fired pulse
    FPI,
    EVT, // chamber
    EVH,
    DV, // differential voltage
    DCIR,
    AV,  // an auxiliary input: a voltage,
    AT,  // a temperature,
    AP,  // a pressure,
    AI,  // a current
    AZ,  // or something else, which no axis shows
    SMB, // a smart battery's register
    CAN,
    VARiable,
    GLOBFLAG,
};
inline constexpr int fixedCurves = int(TimeCurve::AV);

enum class TimeQuantity {
    Voltage,
    Current,
    Temperature,
    Resistance,
    Capacity,
    Energy,
    DiffCapacity,
    Power,
    Conductivity,
    Pressure,
    Arbitrary,
    Humidity,
    DiffVoltage,
    None,
};

struct TimeCurveInfo {
    TimeCurve curve;
    const char *name;   // in lists
    const char *prefix; // its legend is this and the file
    TimeQuantity quantity;
    const char *code = ""; // its "Type" in a chart file; some have none
    // Of the fixed curves.
    const char *heading = ""; // in tables
    const char *key = "";     // begins its keys in a chart file
    int legendPlace = 0;      // also in chart files
};
const TimeCurveInfo &infoOf(TimeCurve curve);

// A choice for a Y axis. Values come in V, A, Ah, Wh, W, ohm, S, degrees Celsius and kPa.
struct TimeYChoice {
    const char *title;
    TimeQuantity quantity;
    double YScale = 1, YOffset = 0;
    int decimals = 2; // in tables
};
std::span<const TimeYChoice> timeYChoices();
TimeYChoice unitOf(const TCurveSettings &curve, const TChartSettings &settings); // that of its axis
bool hasVLevel(int YData); // whether a capacity on it can count to a voltage

enum class TimeXQuantity { Time, Capacity, Energy, Voltage, Cycle };
struct TimeXChoice {
    const char *title;
    TimeXQuantity quantity;
    double XScale = 1; // the seconds of the unit, or how many of it an Ah or Wh is
};
std::span<const TimeXChoice> timeXChoices();
const TimeXChoice &timeXChoice(int XData); // the first for one that there isn't

// That of an auxiliary input in this unit.
TimeCurve auxCurveOf(const QString &unit);

} // namespace datamgmt
