#pragma once

#include "printing/canvas/style.h"

#include <QImage>
#include <QPolygon>

#include <functional>

class QPainter;

namespace printing {

inline constexpr int screenResolution = 96; // pixels per inch, whatever the real screen has
inline constexpr int printerResolution = 600;

// Draws with its current font, pen and brush, in whole pixels. A rectangle is given by two opposite corners.
// This base class only measures; ImageCanvas and Sheet keep what is drawn.
class Canvas
{
public:
    // May run later than the call that hands it over, so it must own what it draws.
    using Operation = std::function<void(QPainter &)>;

    explicit Canvas(int pixelsPerInch) : m_pixelsPerInch(pixelsPerInch) {}
    virtual ~Canvas() = default;
    Q_DISABLE_COPY_MOVE(Canvas)

    TFont Font;
    TPen Pen;
    TBrush Brush;

    int pixelsPerInch() const { return m_pixelsPerInch; }
    void resetStyle();
    void setScale(double scale); // of all that is drawn from now on

    int TextWidth(const QString &text) const;
    int TextHeight() const;

    // On the brush's colour unless the brush is clear; turned counter-clockwise about its top left corner.
    void TextOut(QPoint topLeft, const QString &text, int degrees = 0);
    void Line(QPoint from, QPoint to);
    void Polyline(const QPolygon &points);
    void FillRect(QPoint corner, QPoint opposite);
    void RoundRect(QPoint corner, QPoint opposite, QSize cornerEllipse);
    void Ellipse(QPoint corner, QPoint opposite);
    // Counter-clockwise from the direction of `from` to that of `to`.
    void Arc(QPoint corner, QPoint opposite, QPoint from, QPoint to);
    void Pie(QPoint corner, QPoint opposite, QPoint from, QPoint to);
    void FloodFill(QPoint start, TColor color, TFillStyle style);
    void StretchDraw(const QRect &target, const QImage &picture); // never smoothed: it may be a barcode

    virtual void paint(Operation) {}

protected:
    double scale() const { return m_scale; }
    // Announces an operation that reads what was drawn before it.
    virtual void needPixels() {}

private:
    double fontScale() const;
    template<typename Draw>
    void paintWithPen(Draw draw);

    int m_pixelsPerInch;
    double m_scale = 1;
};

} // namespace printing
