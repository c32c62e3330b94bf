#pragma once

#include "records/devices/thermistor.h"

#include <QString>

#include <optional>

// Resistances in ohms, T0 in kelvin, results in degrees Celsius.
namespace formats {

inline constexpr double zeroCelsius = 273.15;

// Absolute zero when the equation has no answer.
double BetaThermistorTemp(double R, double Beta, double T0, double R0);
// Steinhart-Hart; with D other than 0 its four-term form. Absolute zero unless R is positive.
double SHThermistorTemp(double R, double A, double B, double C, double D);

// Of an input (from 1) of the high-power model's auxiliary boards. Nothing without a sensor, as when it has
// come off.
std::optional<double> r950Temperature(const records::TThermoConfig &config, int index, quint16 BitsX);
// The same as screens, files and formulas have it: 0 to 105, and 0 without a sensor.
double shownR950Temperature(std::optional<double> measured);

// Those of the tester on this PC; none without its file. Removes the files of earlier versions.
records::TThermoConfig LoadAuxThermistorTable();

// The thermistors of the tester on this PC, or else those in the backup of the tester that wrote a file.
class R950Thermistors
{
public:
    // Nothing on a PC that has neither.
    std::optional<float> temperatureOf(int index, quint16 BitsX, const QString &SystemID);

private:
    void LoadThermoConfig(const QString &SystemID);

    bool m_isSearched = false;
    std::optional<records::TThermoConfig> ThermoCfg;
};

} // namespace formats
