#pragma once

#include "formats/datafile/readdata.h"

#include <span>

// What an impedance chart can show. Chart files keep the names of the curves and the indexes of the
// quantities, so the lists only grow at their end.
namespace datamgmt {

enum class ImpedanceCurve : quint8 { Zreal, Zimag, Mag, Phase, Cap, Ind };

struct ImpedanceCurveInfo {
    ImpedanceCurve curve;
    const char *code;   // in chart files and lists
    const char *prefix; // of its legend
};
std::span<const ImpedanceCurveInfo> impedanceCurves(); // by curve

// A choice for a Y axis. Values come in ohm, degrees, F and H.
struct ImpedanceYChoice {
    const char *title;
    double YScale;
    ImpedanceCurve firstCurve, lastCurve = firstCurve; // of those that fit it
};
std::span<const ImpedanceYChoice> impedanceYChoices();

enum class ImpedanceXQuantity {
    // One for each point of a spectrum,
    Zreal,
    Zimag,
    Frequency,
    // or one for all of them.
    CycleC, // as counted from the half-cycles
    CycleP, // as the test procedure counts them
    Time,
    Voltage,
    Current,
    Capacity,
    Energy,
    Power,
};
constexpr bool isPerPoint(ImpedanceXQuantity quantity)
{
    return quantity <= ImpedanceXQuantity::Frequency;
}
struct ImpedanceXChoice {
    const char *title;
    ImpedanceXQuantity quantity;
    double XScale = 1; // of ohm, Hz, s, V, A, Ah, Wh and W
};
std::span<const ImpedanceXChoice> impedanceXChoices();
const ImpedanceXChoice &
impedanceXChoice(size_t index); // the first where a chart file has one that isn't there

double PhaseAngle(double Zr, double Zi); // in degrees; 90 or 270 on the imaginary axis
double ImpedanceMagnitude(double Zr, double Zi);

// At one point of a spectrum. What is no number counts as 0.
double valueOf(ImpedanceCurve curve, const formats::TFRARecord &point);
double valueOf(ImpedanceXQuantity quantity, const formats::TImpedData &spectrum,
               const formats::TFRARecord &point);

// Picks the points of a spectrum that were measured near a frequency: nearer than the step to the next one.
// It is asked for the spectra in the order of their file.
class FrequencyChoice
{
public:
    explicit FrequencyChoice(const QString &text); // in Hz; anything but a number chooses every point

    void begin(const formats::TImpedData &spectrum);
    bool holds(const formats::TFRARecord &point) const;

private:
    float m_frequency = 0;
    float m_tolerance = 0;
};

} // namespace datamgmt
