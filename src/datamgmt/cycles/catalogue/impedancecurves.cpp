/*
 * Holds the catalogue of an impedance chart and works out its values from measured spectra. The
 * constant tables pair curves and axis titles with scales, and the accessors hand out views of
 * them. Both valueOf functions give plain values, which still have to be multiplied by the scale
 * of the chosen axis. FrequencyChoice narrows a spectrum to the points near one frequency: begin
 * sets the tolerance from a spectrum, then holds tests its points.
 */
#include "datamgmt/cycles/catalogue/impedancecurves.h"

#include "platform/texts/numbers.h"

#include <numbers>

namespace datamgmt {

using formats::TFRARecord, formats::TImpedData;
using enum ImpedanceCurve;
using X = ImpedanceXQuantity;

namespace {

constexpr ImpedanceCurveInfo curves[] = {{Zreal, "Zreal", "Zreal of "}, {Zimag, "Zimag", "Zimag of "},
                                         {Mag, "Mag", "Mag of "},       {Phase, "Phase", "Phase of "},
                                         {Cap, "Cap", "Cap of "},       {Ind, "Ind", "Ind of "}};

constexpr double degree = std::numbers::pi / 180;

// The resistance axes span Zreal to Mag and so take in Zimag, which rests on the order of
// ImpedanceCurve. A negative scale flips the sign: a Zimag of -0.02 ohm is 20 on the -Zimag/mOhm
// axis.
constexpr ImpedanceYChoice YChoices[] = {
    {"Resistance/kOhm", 1e-3, Zreal, Mag},
    {"Resistance/Ohm", 1, Zreal, Mag},
    {"Resistance/mOhm", 1e3, Zreal, Mag},
    {"Phase/degr", 1, Phase},
    {"Phase/rad", degree, Phase},
    {"Capacitance/F", 1, Cap},
    {"Capacitance/mF", 1e3, Cap},
    {"Capacitance/uF", 1e6, Cap},
    {"Capacitance/nF", 1e9, Cap},
    {"Inductance/H", 1, Ind},
    {"Inductance/mH", 1e3, Ind},
    {"Inductance/uH", 1e6, Ind},
    {"Zreal/kOhm", 1e-3, Zreal},
    {"Zreal/Ohm", 1, Zreal},
    {"Zreal/mOhm", 1e3, Zreal},
    {"-Zimag/kOhm", -1e-3, Zimag},
    {"-Zimag/Ohm", -1, Zimag},
    {"-Zimag/mOhm", -1e3, Zimag},
};

constexpr ImpedanceXChoice XChoices[] = {
    {"Zreal/kOhm", X::Zreal, 1e-3},
    {"Zreal/Ohm", X::Zreal},
    {"Zreal/mOhm", X::Zreal, 1e3},
    {"Zimag/kOhm", X::Zimag, 1e-3},
    {"Zimag/Ohm", X::Zimag},
    {"Zimag/mOhm", X::Zimag, 1e3},
    {"Frequency/Hz", X::Frequency},
    {"Frequency/kHz", X::Frequency, 1e-3},
    {"Cycle C", X::CycleC},
    {"Cycle P", X::CycleP},
    {"Time/h", X::Time, 1.0 / 3600},
    {"Time/min", X::Time, 1.0 / 60},
    {"Time/s", X::Time},
    {"Voltage/V", X::Voltage},
    {"Current/A", X::Current},
    {"Current/mA", X::Current, 1e3},
    {"Capacity/Ah", X::Capacity},
    {"Capacity/mAh", X::Capacity, 1e3},
    {"Capacity/C", X::Capacity, 3600},
    {"Energy/Wh", X::Energy},
    {"Energy/mWh", X::Energy, 1e3},
    {"Power/W", X::Power},
    {"Power/mW", X::Power, 1e3},
};

// A NaN part would spoil magnitude and phase; as 0 it leaves the other part, so that 3 and NaN
// have the magnitude 3.
double orZero(double value)
{
    return std::isnan(value) ? 0 : value;
}

} // namespace

std::span<const ImpedanceCurveInfo> impedanceCurves()
{
    return curves;
}

std::span<const ImpedanceYChoice> impedanceYChoices()
{
    return YChoices;
}

std::span<const ImpedanceXChoice> impedanceXChoices()
{
    return XChoices;
}

const ImpedanceXChoice &impedanceXChoice(size_t index)
{
    return XChoices[index < std::size(XChoices) ? index : 0];
}

double PhaseAngle(double Zr, double Zi)
{
    if (Zr == 0)
        return Zi < 0 ? 270 : 90;
    const double angle = std::atan(Zi / Zr) / degree;
    // atan covers only -90 to 90 degrees, so a negative Zr needs half a turn more: -1 and 1 give
    // -45 + 180 = 135, -1 and -1 give 45 - 180 = -135.
    if (Zr > 0 || Zi == 0)
        return angle;
    return Zi > 0 ? angle + 180 : angle - 180;
}

double ImpedanceMagnitude(double Zr, double Zi)
{
    return std::hypot(Zr, Zi);
}

double valueOf(ImpedanceCurve curve, const TFRARecord &point)
{
    const double Zr = orZero(point.fZreal), Zi = orZero(point.fZImag);
    const double omega = 2 * std::numbers::pi * point.FRAFreq;
    switch (curve) {
    case Zreal:
        return Zr;
    case Zimag:
        return Zi;
    case Mag:
        return ImpedanceMagnitude(Zr, Zi);
    case Phase:
        return PhaseAngle(Zr, Zi);
    case Cap:
        // A capacitor has Zimag = -1 / (omega * C): -1 ohm at 1 Hz gives 1 / 6.283, about 0.159 F.
        return Zi < 0 ? -1 / (omega * Zi) : 0;
    case Ind:
        return Zi > 0 ? Zi / omega : 0;
    }
    return 0;
}

double valueOf(ImpedanceXQuantity quantity, const TImpedData &spectrum, const TFRARecord &point)
{
    switch (quantity) {
    case X::Zreal:
        return orZero(point.fZreal);
    case X::Zimag:
        return orZero(point.fZImag);
    case X::Frequency:
        return point.FRAFreq;
    case X::CycleC:
        return formats::cycleOfHalfCycle(spectrum.HalfCycleNumCalc);
    case X::CycleP:
        return spectrum.CycleNumProc;
    case X::Time:
        return spectrum.TestTime;
    case X::Voltage:
        return spectrum.Voltage;
    case X::Current:
        return spectrum.Current;
    case X::Capacity:
        return spectrum.Capacity;
    case X::Energy:
        return spectrum.Energy;
    case X::Power:
        return double(spectrum.Voltage) * spectrum.Current;
    }
    return 0;
}

FrequencyChoice::FrequencyChoice(const QString &text)
    : m_frequency(float(platform::parseFloat(text).value_or(0)))
{}

void FrequencyChoice::begin(const TImpedData &spectrum)
{
    // On the edge of the tolerance lies the neighbour of a measured frequency.
    constexpr float withinEdge = 0.99F;
    // A shorter spectrum keeps the tolerance of the one before it. Until a longer one has come,
    // the tolerance is 0 and a chosen frequency holds no point.
    if (spectrum.FRARec.size() < 3)
        return;
    const float second = spectrum.FRARec[1].FRAFreq, third = spectrum.FRARec[2].FRAFreq;
    const float step = third > second ? second / third : third / second;
    // The ratio works for rising and falling sweeps: 1000 and 800 Hz give 0.99 * (1 - 0.8) =
    // 0.198, so a choice of 100 Hz takes the points between 80.2 and 119.8 Hz.
    m_tolerance = second > 0 ? withinEdge * (1 - step) : 0;
}

bool FrequencyChoice::holds(const TFRARecord &point) const
{
    return m_frequency == 0 || std::abs(point.FRAFreq - m_frequency) / m_frequency < m_tolerance;
}

} // namespace datamgmt
