#pragma once

// Temperatures are degrees Celsius, but T0 is kelvin; resistances are ohms. Values that fit no thermistor
// give absolute zero, or 0 ohms.
namespace metrology {

inline constexpr double absoluteZero = -273.15;

// With D = 0 the three-term equation, in which C goes with the cube of the logarithm.
double SteinhartHartTemperature(double D, double C, double B, double A, double R);
// -1 when the four-term equation has no solution that can be found.
double ThermistorResistanceSH(double D, double C, double B, double A, double celsius);

double BetaTemperature(double R0, double T0, double B, double R);
double BetaThermistorResistance(double R0, double T0, double B, double celsius);

} // namespace metrology
