#include "fralib/complex.h"

#include <numbers>

namespace fralib {

double ComplexMag(double X, double Y)
{
    const double magnitude = std::sqrt(X * X + Y * Y);
    return std::isfinite(magnitude) ? magnitude : 0;
}

double ComplexPhase(double X, double Y)
{
    if (X == 0)
        return Y < 0 ? 270 : 90;
    const double angle = std::atan(Y / X) * 180 / std::numbers::pi;
    if (std::isnan(angle))
        return 0;
    if (X < 0 && Y != 0)
        return Y > 0 ? angle + 180 : angle - 180;
    return angle;
}

} // namespace fralib
