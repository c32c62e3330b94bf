#pragma once

namespace fralib {

double ComplexMag(double X, double Y);
// In degrees; 270 straight down, and 0 on the whole real axis.
double ComplexPhase(double X, double Y);

} // namespace fralib
