/*
 * Text is written into the numbered columns that CreateColumn() sets up. The writers start with
 * beginWrite(), which may fire OnFirstPage and ends the call if the job is not printing. They then
 * fit the text to the column, work out where it starts and pass it on to the general text
 * functions. WriteLineColumnAlign() picks the writer for an alignment, and the boxes draw their
 * background and frame before they call it.
 */
#include "printing/printobject.h"

namespace printing {

QString TMWPrintObject::ClipText(int number, QString text) const
{
    // Characters go from the end until the rest fits. A surrogate pair is removed as a whole,
    // since half of it would not be a valid character.
    while (!text.isEmpty() && GetWidthOfText(text) > GetColumnWidth(number))
        text.chop(text.back().isLowSurrogate() ? 2 : 1);
    return text;
}

void TMWPrintObject::WriteLineColumn(int number, double y, const QString &text)
{
    if (beginWrite())
        writeWithoutTab(wholePixels(column(number).XPosition) + columnPadding, y, clipped(number, text));
}

void TMWPrintObject::WriteLineColumnCenter(int number, double y, const QString &text)
{
    if (!beginWrite())
        return;
    const QString shown = clipped(number, text);
    // In a column of 200 pixels a text of 80 leaves 120 and starts 60 pixels in. A text wider than
    // the column gives a negative room and sticks out on both sides.
    const int room = wholePixels(column(number).Length) - GetTextWidth(shown);
    writeWithoutTab(wholePixels(column(number).XPosition) + room / 2, y, shown);
}

void TMWPrintObject::WriteLineColumnRight(int number, double y, const QString &text)
{
    if (!beginWrite())
        return;
    const QString shown = clipped(number, text);
    // Position and length are added before rounding, so the right edge is rounded once and not
    // twice.
    const int x =
        wholePixels(column(number).XPosition + column(number).Length) - GetTextWidth(shown) - columnPadding;
    writeWithoutTab(x < 0 ? margins().right : x, y, shown);
}

void TMWPrintObject::WriteLineColumnDecimal(int number, double x, double y, const QString &text)
{
    if (!beginWrite())
        return;
    constexpr double beforeTwoDecimals = -1;
    // x is the distance of the decimal point from the column's left edge. For -1 it is worked out:
    // a column 3 wide and a ".00" of 0.2 put the point at 2.8.
    const double point = x == beforeTwoDecimals ? GetColumnWidth(number) - GetWidthOfText(".00") : x;
    WriteLineDecimal(GetColumnLeft(number) + point, y, clipped(number, text));
}

void TMWPrintObject::WriteLineColumnAlign(int number, double y, const QString &text, int alignment, double x)
{
    if (!beginWrite())
        return;
    switch (alignment) {
    case AlignLeft:
        return WriteLineColumn(number, y, text);
    case AlignCenter:
        return WriteLineColumnCenter(number, y, text);
    case AlignRight:
        return WriteLineColumnRight(number, y, text);
    case AlignDecimal:
        // Here x counts from the column's right edge, and 0 leaves room for four decimals. The
        // subtraction turns it into the distance from the left that WriteLineColumnDecimal()
        // expects.
        return WriteLineColumnDecimal(number, GetColumnWidth(number) - (x == 0 ? GetWidthOfText(".0000") : x),
                                      y, text);
    case AlignIndent:
        return WriteLine(GetColumnLeft(number) + GetIndent(), y, text);
    }
}

void TMWPrintObject::TextColumnBox(double left, double top, double right, double bottom, int lineWidth,
                                   TColor shading, const QString &text, int number, int alignment)
{
    if (!beginWrite())
        return;
    // The area is cleared first, or it would cover the frame and the text. The text goes on the
    // current line, wherever the box is.
    ClearCanvasArea(left, top, right, bottom, shading);
    drawOutline({left, top, right, bottom}, lineWidth);
    WriteLineColumnAlign(number, onThisLine, text, alignment, 0);
}

void TMWPrintObject::TextColumnBox(int lineWidth, TColor shading, const QString &text, int number,
                                   int alignment)
{
    if (beginWrite())
        TextColumnBox(GetColumnLeft(number), GetYPosition(), GetColumnRight(number),
                      GetYPosition() + GetLineHeight(), lineWidth, shading, text, number, alignment);
}

void TMWPrintObject::TextColumnBoxBugFixed(double left, double top, double right, double bottom,
                                           int lineWidth, TColor shading, const QString &text, int number,
                                           int alignment)
{
    if (!beginWrite())
        return;
    DrawBoxShade(left, top, right, bottom, lineWidth, shading);
    // Centres the text vertically: between 2 and 3, a text 0.4 high starts at 2.3, with 0.3 left
    // above and below.
    const double y = (top + bottom - PixelsToMeasurementV(GetTextHeigth(text))) / 2;
    WriteLineColumnAlign(number, y, text, alignment, 0);
}

} // namespace printing
