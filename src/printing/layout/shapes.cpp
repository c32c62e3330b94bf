/*
 * Puts lines, boxes, filled areas, curves and gradients on a page in two forms: as commands with
 * coordinates in inches, handed to record, and as pixels on the canvas. A drawing method first
 * asks beginDrawing, then shifts its points by the margins with offset, records them and, if
 * reachesCanvas agrees, draws them through onCanvas. Boxes, polygons and gradients are put
 * together from these simpler calls and so have no command of their own. LineTo goes on from the
 * pen position, which is kept in inches and without the margin offset.
 */
#include "printing/printobject.h"

#include <QScopedValueRollback>

namespace printing {

// A point of the caller's as it lies on the paper, still in the measure.
QPointF TMWPrintObject::offset(double x, double y) const
{
    if (!UseMarginOffset || !(isRecording() || m_mode == Mode::Direct))
        return {x, y};
    const Edges edges = margins();
    return {x + PixelsToMeasurementH(edges.left), y + PixelsToMeasurementV(edges.top)};
}

// Canvas coordinates count from inside the gutters and not from the paper's corner. With a left
// gutter of 50 pixels, a point 300 pixels from the paper's left edge lands at 250.
QPoint TMWPrintObject::onCanvas(QPointF point) const
{
    return {rounded(pixelsOf(point.x())) - m_paper.gutters.left(),
            rounded(pixelsOf(point.y())) - m_paper.gutters.top()};
}

Corners TMWPrintObject::inchesOfArea(QPointF corner, QPointF opposite) const
{
    return {inchesOf(corner.x()), inchesOf(corner.y()), inchesOf(opposite.x()), inchesOf(opposite.y())};
}

void TMWPrintObject::DrawLine(double x1, double y1, double x2, double y2, int lineWidth)
{
    if (!beginDrawing())
        return;
    // Keeps the caller's end point, before the margin offset. LineTo sends it through DrawLine
    // again, and the margin would otherwise be added twice.
    m_state.penPosition = {convert(x2, m_measure, mtInches), convert(y2, m_measure, mtInches)};
    const QPointF from = offset(x1, y1);
    const QPointF to = offset(x2, y2);
    record(commLine, TMWLine{inchesOfArea(from, to), lineWidth});
    if (!reachesCanvas())
        return;
    // With pixels as the measure, the fraction is cut off instead of rounded, so 10.7 is drawn at
    // 10. This concerns the canvas only; the command is recorded from the uncut points.
    const auto cut = [this](QPointF point) {
        return onCanvas(m_measure == mtPixels ? QPointF(truncated(point.x()), truncated(point.y())) : point);
    };
    // The width holds for this line only; the pen gets its former width back on return.
    const QScopedValueRollback width(m_canvas->Pen.Width, lineWidth);
    m_canvas->Line(cut(from), cut(to));
}

void TMWPrintObject::MoveTo(double x, double y)
{
    if (!m_printingOk)
        return;
    m_state.penPosition = {convert(x, m_measure, mtInches), convert(y, m_measure, mtInches)};
    record(commMoveTo, m_state.penPosition);
}

void TMWPrintObject::LineTo(double x, double y)
{
    // DrawLine moves the pen to x, y, so calls in a row join up: after MoveTo(1, 1), LineTo(2, 1)
    // and LineTo(2, 3) draw two lines that meet at (2, 1).
    const QPointF from = m_state.penPosition;
    DrawLine(convert(from.x(), mtInches, m_measure), convert(from.y(), mtInches, m_measure), x, y,
             GetLineWidth());
}

void TMWPrintObject::PolyLine(const Values &points)
{
    if (!beginDrawing())
        return;
    Values inches;
    QPolygon line;
    // The values are x and y in turn, and a last x without its y is left out: five values give two
    // points.
    for (size_t x = 0; x + 1 < points.size(); x += 2) {
        const QPointF point = offset(points[x], points[x + 1]);
        inches.insert(inches.end(), {inchesOf(point.x()), inchesOf(point.y())});
        line << onCanvas(point);
    }
    record(commPolyLine, std::move(inches));
    if (reachesCanvas())
        m_canvas->Polyline(line);
}

void TMWPrintObject::Polygon(Values points)
{
    if (points.size() < 2)
        return;
    // A lone last value has to go before the first point is added again to close the figure, or it
    // would pair up with the first x. Seven values shrink to six and grow to eight.
    points.resize(points.size() / 2 * 2);
    points.insert(points.end(), {points[0], points[1]});
    PolyLine(points);
}

// Runs once around and ends at the corner where it began, which is then also the pen position for
// a following LineTo.
void TMWPrintObject::drawOutline(const Corners &box, int lineWidth)
{
    DrawLine(box.X1, box.Y1, box.X2, box.Y1, lineWidth);
    DrawLine(box.X2, box.Y1, box.X2, box.Y2, lineWidth);
    DrawLine(box.X2, box.Y2, box.X1, box.Y2, lineWidth);
    DrawLine(box.X1, box.Y2, box.X1, box.Y1, lineWidth);
}

void TMWPrintObject::DrawBox(double left, double top, double right, double bottom, int lineWidth)
{
    if (lineWidth != 0)
        drawOutline({left, top, right, bottom}, lineWidth);
}

void TMWPrintObject::DrawBoxShade(double left, double top, double right, double bottom, int lineWidth,
                                  TColor shading)
{
    // The area is filled first so that the outline lies on top of it. With a width of 0 DrawBox
    // draws nothing and only the filling remains.
    ClearCanvasArea(left, top, right, bottom, shading);
    DrawBox(left, top, right, bottom, lineWidth);
}

void TMWPrintObject::FillRect(double x1, double y1, double x2, double y2)
{
    if (!beginDrawing())
        return;
    const QPointF corner = offset(x1, y1);
    const QPointF opposite = offset(x2, y2);
    record(commFillRect, inchesOfArea(corner, opposite));
    if (reachesCanvas())
        m_canvas->FillRect(onCanvas(corner), onCanvas(opposite));
}

void TMWPrintObject::ClearCanvasArea(double left, double top, double right, double bottom, TColor color)
{
    // A copy, from which the colour and a clear style are put back after the filling; otherwise
    // later shapes and text would take on this colour.
    const TBrush brush = m_canvas->Brush;
    if (brush.Color == color && brush.Style != bsClear)
        return FillRect(left, top, right, bottom);
    SetBrushColor(color);
    FillRect(left, top, right, bottom);
    SetBrushColor(brush.Color);
    if (brush.Style == bsClear)
        SetBrushStyle(bsClear);
}

void TMWPrintObject::ClearCanvas(TColor color)
{
    if (m_mode != Mode::Image)
        return;
    // The margins come in pixels, so the measure has to be pixels while they serve as coordinates.
    // The caller's measure returns at the end.
    const QScopedValueRollback measure(m_measure, mtPixels);
    const Edges edges = margins();
    ClearCanvasArea(edges.left, edges.top, edges.right, edges.bottom, color);
}

void TMWPrintObject::RoundRect(double x1, double y1, double x2, double y2, double cornerWidth,
                               double cornerHeight)
{
    if (!beginDrawing())
        return;
    const QPointF corner = offset(x1, y1);
    const QPointF opposite = offset(x2, y2);
    const Corners area = inchesOfArea(corner, opposite);
    // The size of the corners is a length and not a place, so it gets neither the margin offset
    // nor the gutters.
    record(commRoundRect,
           Values{area.X1, area.Y1, area.X2, area.Y2, inchesOf(cornerWidth), inchesOf(cornerHeight)});
    if (reachesCanvas())
        m_canvas->RoundRect(onCanvas(corner), onCanvas(opposite),
                            {rounded(pixelsOf(cornerWidth)), rounded(pixelsOf(cornerHeight))});
}

void TMWPrintObject::Ellipse(double x1, double y1, double x2, double y2)
{
    if (!beginDrawing())
        return;
    const QPointF corner = offset(x1, y1);
    const QPointF opposite = offset(x2, y2);
    record(commEllipse, inchesOfArea(corner, opposite));
    if (reachesCanvas())
        m_canvas->Ellipse(onCanvas(corner), onCanvas(opposite));
}

void TMWPrintObject::Arc(double x1, double y1, double x2, double y2, double x3, double y3, double x4,
                         double y4)
{
    drawSector(commArc, {x1, y1, x2, y2, x3, y3, x4, y4});
}

void TMWPrintObject::Pie(double x1, double y1, double x2, double y2, double x3, double y3, double x4,
                         double y4)
{
    drawSector(commPie, {x1, y1, x2, y2, x3, y3, x4, y4});
}

// Arc and Pie differ only in the recorded code and the canvas method; a code other than commArc
// draws a pie. Needs eight values, which are four points as x and y in turn.
void TMWPrintObject::drawSector(CommandSet code, const Values &points)
{
    if (!beginDrawing())
        return;
    Values inches;
    std::array<QPoint, 4> pixels;
    for (size_t index = 0; index < pixels.size(); ++index) {
        const QPointF point = offset(points.at(2 * index), points.at(2 * index + 1));
        inches.insert(inches.end(), {inchesOf(point.x()), inchesOf(point.y())});
        pixels[index] = onCanvas(point);
    }
    record(code, std::move(inches));
    if (reachesCanvas())
        std::invoke(code == commArc ? &Canvas::Arc : &Canvas::Pie, m_canvas, pixels[0], pixels[1], pixels[2],
                    pixels[3]);
}

void TMWPrintObject::FloodFill(double x, double y, TColor color, TFillStyle style)
{
    if (!beginDrawing())
        return;
    const QPointF start = offset(x, y);
    record(commFloodFill, TMWFloodFill{inchesOf(start.x()), inchesOf(start.y()), color, style});
    if (reachesCanvas())
        m_canvas->FloodFill(onCanvas(start), color, style);
}

void TMWPrintObject::GradientFill(double x1, double y1, double x2, double y2, TColor first, TColor last,
                                  int direction)
{
    const bool runsDown = direction == TopToBottom || direction == BottomToTop;
    const double start = runsDown ? y1 : x1;
    constexpr int bands = 100;
    const double step = ((runsDown ? y2 : x2) - start) / bands;
    // An unknown direction draws nothing, nor does an area that is empty or runs backwards.
    // Written as !(step > 0), the test also catches a step that is not a number.
    if (direction < TopToBottom || direction > RightToLeft || !(step > 0))
        return;
    // The bands are laid from the top or the left in either case; for the opposite directions the
    // colours change places instead.
    if (direction == BottomToTop || direction == RightToLeft)
        std::swap(first, last);
    // From 0 to 200 a band is 2 thick: the first covers 0 to 2 with a share of 0.01 in the blend,
    // the last 198 to 200 with a share of 1.
    for (int band = 0; band < bands; ++band) {
        const TColor color = blend(first, last, (band + 1.0) / bands);
        const double from = start + band * step;
        // The band's outline is drawn with the pen, so the pen has to change along with the
        // filling. It keeps the last band's colour.
        SetPenColor(color);
        if (runsDown)
            DrawBoxShade(x1, from, x2, from + step, 1, color);
        else
            DrawBoxShade(from, y1, from + step, y2, 1, color);
    }
}

} // namespace printing
