#pragma once

#include "printing/canvas/sheet.h"

namespace printing {

enum MeasureType : quint8 { mtInches, mtMM, mtPixels };

// The resolution and the paper of the canvas in use, and the conversions between the three measures.
// Pixels are square everywhere, so the horizontal and the vertical conversions agree.
class PageUnits
{
public:
    static constexpr double mmPerInch = 25.4;

    MeasureType Measurement() const { return m_measure; }
    double GetScale() const { return m_scale; }

    static double MMToInches(double mm) { return mm / mmPerInch; }
    static double InchesToMM(double inches) { return inches * mmPerInch; }
    int InchesToPixelsHorizontal(double inches) const { return wholePixels(inches * m_scale); }
    int InchesToPixelsVertical(double inches) const { return InchesToPixelsHorizontal(inches); }
    double PixelsToInchesHorizontal(double pixels) const { return pixels / m_pixelsPerInch; }
    double PixelsToInchesVertical(double pixels) const { return PixelsToInchesHorizontal(pixels); }
    int MMToPixelsHorizontal(double mm) const { return InchesToPixelsHorizontal(MMToInches(mm)); }
    int MMToPixelsVertical(double mm) const { return MMToPixelsHorizontal(mm); }
    double PixelsToMMHorizontal(double pixels) const { return InchesToMM(PixelsToInchesHorizontal(pixels)); }
    double PixelsToMMVertical(double pixels) const { return PixelsToMMHorizontal(pixels); }
    double PixelsToMeasurementH(double pixels) const { return convert(pixels, mtPixels, m_measure); }
    double PixelsToMeasurementV(double pixels) const { return PixelsToMeasurementH(pixels); }
    // `vertHoriz` is 1 for the horizontal axis and 0 for the vertical; any other converts nothing.
    double ConvertMeasure(double value, MeasureType from, MeasureType to, int vertHoriz) const;

    // In the measure.
    double GetPageWidth() const { return PixelsToMeasurementH(scaledPaper().size.width()); }
    double GetPageHeight() const { return PixelsToMeasurementV(scaledPaper().size.height()); }
    QSizeF GetPageSize() const; // without the gutters
    double GetGutterLeft() const { return PixelsToMeasurementH(m_paper.gutters.left()); }
    double GetGutterRight() const { return PixelsToMeasurementH(m_paper.gutters.right()); }
    double GetGutterTop() const { return PixelsToMeasurementV(m_paper.gutters.top()); }
    double GetGutterBottom() const { return PixelsToMeasurementV(m_paper.gutters.bottom()); }
    void SetPageWidth(double width) { m_paper.size.setWidth(truncated(pixelsOf(width))); }
    void SetPageHeight(double height) { m_paper.size.setHeight(truncated(pixelsOf(height))); }

    // In pixels.
    QMargins GetGutter() const { return m_paper.gutters; }
    QSize GetPixelsPerInch() const { return {m_pixelsPerInch, m_pixelsPerInch}; }
    QSize GetPixelsPerMM() const { return GetPixelsPerInch() / mmPerInch; }
    QSize GetPixelsPerPage() const { return scaledPaper().printableSize(); }

protected:
    // Halves go to the even neighbour. What no page could hold is cut back, and what is no number is 0.
    static int rounded(double value);
    static int truncated(double value);
    // Such a coordinate means something other than a length, as -1 and -2 do, and is never converted.
    static bool isSentinel(double coordinate) { return coordinate <= -0.01; }

    // These know nothing of the scale: the canvas applies it to the whole page.
    double convert(double length, MeasureType from, MeasureType to) const;
    int wholePixels(double inches) const { return rounded(inches * m_pixelsPerInch); }
    double inchesOf(double coordinate) const;
    double pixelsOf(double coordinate) const;
    double inMeasure(double inches) const;

    MeasureType m_measure = mtInches;
    int m_pixelsPerInch = screenResolution;
    double m_scale = 1;
    PaperGeometry m_paper{{0, 0}};

private:
    PaperGeometry scaledPaper() const;
};

} // namespace printing
