#pragma once

#include "records/forward.h"

// What the fields of an auxiliary panel mean, and the values of its inputs.
namespace metrology {

enum ThermistorMode { Standard = 0, LastWithParallelResistor = 3, FourTerms = 5 }; // a panel's SubType
enum Equation { BetaEquation = 0, SteinhartHart = 1 };                             // its Linearisation
enum PanelConstant { ParallelR = 2, Beta, T0, R0, A, B, C, D };

// What a raw reading stands for in the standard thermistor mode, in ohms.
double standardResistance(double raw);

double scaled(const records::VBAiParam &input, double raw);
// In the input's unit. Not for the kinds whose readings no calibration scales.
double inputValue(const records::VBAiPanelParam &panel, const records::VBAiParam &input, double raw);

} // namespace metrology
