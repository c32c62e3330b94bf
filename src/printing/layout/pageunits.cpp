/*
 * Lengths are converted between inches, millimetres and pixels, with inches as the common step.
 * Special coordinates such as "on the next line" are not lengths and pass through inchesOf() and
 * pixelsOf() unchanged.
 */
#include "printing/layout/pageunits.h"

#include "platform/texts/numbers.h"

namespace printing {

int PageUnits::rounded(double value)
{
    // Limited before rounding, so that huge values still fit an int.
    constexpr double farthest = 1 << 24;
    return platform::roundTo<int>(std::clamp(value, -farthest, farthest)).value_or(0);
}

int PageUnits::truncated(double value)
{
    // Without it 2.9999999 would be cut to 2 instead of 3; copysign moves negative values away
    // from zero as well.
    constexpr double noise = 1e-6; // of a whole number that went through inches
    return rounded(std::trunc(value + std::copysign(noise, value)));
}

double PageUnits::convert(double length, MeasureType from, MeasureType to) const
{
    const auto perInch = [this](MeasureType measure) {
        return measure == mtInches ? 1 : measure == mtMM ? mmPerInch : m_pixelsPerInch;
    };
    // At 96 pixels per inch, 25.4 mm become 1 inch and then 96 pixels.
    return from == to ? length : length / perInch(from) * perInch(to);
}

double PageUnits::ConvertMeasure(double value, MeasureType from, MeasureType to, int vertHoriz) const
{
    // A direction other than 0 or 1 returns the value unconverted.
    if (from == to || (vertHoriz != 0 && vertHoriz != 1))
        return value;
    return to == mtPixels ? InchesToPixelsHorizontal(convert(value, from, mtInches))
                          : convert(value, from, to);
}

double PageUnits::inchesOf(double coordinate) const
{
    return isSentinel(coordinate) ? coordinate : convert(coordinate, m_measure, mtInches);
}

double PageUnits::pixelsOf(double coordinate) const
{
    return isSentinel(coordinate) || m_measure == mtPixels ? coordinate : wholePixels(inchesOf(coordinate));
}

double PageUnits::inMeasure(double inches) const
{
    return m_measure == mtPixels ? wholePixels(inches) : convert(inches, mtInches, m_measure);
}

PaperGeometry PageUnits::scaledPaper() const
{
    // Just the sheet is scaled; the gutters keep their size.
    return {{truncated(m_paper.size.width() * m_scale), truncated(m_paper.size.height() * m_scale)},
            m_paper.gutters};
}

QSizeF PageUnits::GetPageSize() const
{
    const QSize pixels = GetPixelsPerPage();
    return {PixelsToMeasurementH(pixels.width()), PixelsToMeasurementV(pixels.height())};
}

} // namespace printing
