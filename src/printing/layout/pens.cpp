/*
 * Each setter hands its value to record and then changes the pen or brush of the canvas in use;
 * without a job that may print it does neither.
 */
#include "printing/printobject.h"

namespace printing {

void TMWPrintObject::SetPenColor(TColor color)
{
    if (!m_printingOk)
        return;
    record(commPColor, color);
    m_canvas->Pen.Color = color;
}

void TMWPrintObject::SetPenStyle(TPenStyle style)
{
    if (!m_printingOk)
        return;
    record(commPStyle, int(style));
    m_canvas->Pen.Style = style;
}

void TMWPrintObject::SetPenMode(TPenMode mode)
{
    if (!m_printingOk)
        return;
    record(commPMode, int(mode));
    m_canvas->Pen.Mode = mode;
}

void TMWPrintObject::SetLineWidth(int width)
{
    if (!m_printingOk)
        return;
    record(commLineWidth, width);
    // Width 10 on a paper 2550 pixels wide with 2400 printable becomes 10.625, so 11. An empty
    // printable area would mean dividing by zero. The width is recorded unstretched.
    const bool onPrinter = m_mode == Mode::Direct && !m_paper.printableSize().isEmpty();
    m_canvas->Pen.Width =
        onPrinter ? rounded(double(width) * m_paper.size.width() / m_paper.printableSize().width()) : width;
}

void TMWPrintObject::SetBrushColor(TColor color)
{
    if (!m_printingOk)
        return;
    record(commBColor, color);
    // A clear brush turns solid, or the new colour would not show.
    m_canvas->Brush = {color, GetBrushStyle() == bsClear ? bsSolid : GetBrushStyle()};
}

void TMWPrintObject::SetBrushStyle(TBrushStyle style)
{
    if (!m_printingOk)
        return;
    record(commBrushStyle, int(style));
    m_canvas->Brush.Style = style;
}

} // namespace printing
