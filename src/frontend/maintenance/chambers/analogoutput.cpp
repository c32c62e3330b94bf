/*
 * Turns fractions of a chamber's span into output words and fits the straight line between them
 * from two measured points.
 */
#include "frontend/maintenance/chambers/analogoutput.h"

#include "platform/texts/numbers.h"

namespace frontend {

quint16 OutputCalibration::wordFor(double fraction) const
{
    return platform::roundTo<quint16>(std::clamp(slope * fraction + offset, 0.0, 65535.0)).value_or(0);
}

std::optional<OutputCalibration> fitOutput(double lowFraction, double highFraction)
{
    const double slope = (highTestWord - lowTestWord) / (highFraction - lowFraction);
    const double offset = highTestWord - slope * highFraction;
    constexpr double largest = std::numeric_limits<float>::max(); // as it is stored
    // Equal fractions divide by zero. Written as a negation, the test catches NaN as well as
    // infinity.
    if (!(std::abs(slope) <= largest && std::abs(offset) <= largest))
        return std::nullopt;
    return OutputCalibration{slope, offset};
}

} // namespace frontend
