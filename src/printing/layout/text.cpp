/*
 * Places single lines of text on the page and keeps track of where the last one ended. The
 * centred, right-aligned and decimal methods work out a left edge in pixels from the text's width
 * and pass it on to WriteLine. That turns both coordinates, which may be sentinels such as
 * onNextLine, into pixels on the paper, and putText records and draws the text there. They share
 * m_state.last, in inches: y is the current line, x the end of the last level text.
 */
#include "printing/printobject.h"

#include <QScopedValueRollback>

namespace printing {

void TMWPrintObject::WriteLine(double x, double y, const QString &text)
{
    if (!beginWrite())
        return;
    const int left = textLeft(inchesOf(x));
    const int top = textTop(inchesOf(y));
    if (!m_printingOk) // a handler of the page break has cancelled the job
        return;
    // Only the remembered line is held within the detail area; the text still goes to the top
    // worked out above. If the area ends at 10 inches, text at 10.4 stays there, but the next line
    // counts from 10.
    if (isRecording() && m_inDetailPrinting)
        m_state.last.setY(std::min(std::max(m_state.last.y(), m_state.detail.top), m_state.detail.bottom));
    putText({left, top}, text);
}

int TMWPrintObject::textLeft(double inches) const
{
    // A place of 0 or more counts from the margin if offsetsText says so, otherwise from the
    // paper's edge, but never lies left of the margin. With a margin of 150 pixels, 300 gives 450
    // or 300, and 100 gives 250 or 150. Negative values other than afterLastText mean the margin
    // itself.
    const Edges edges = margins();
    int left = edges.left;
    if (inches >= 0)
        left = std::max(left, wholePixels(inches) + (offsetsText() ? edges.left : 0));
    else if (inches == afterLastText)
        left = std::max(left, wholePixels(m_state.last.x()));
    if (m_state.tab > 0)
        left += wholePixels(m_state.tab);
    return std::min(left, edges.right);
}

// Moves the current line there, which may begin a new page.
int TMWPrintObject::textTop(double inches)
{
    if (!isSentinel(inches)) {
        // The place is held between the gutters first and the margin is added afterwards.
        const int lowest = m_paper.size.height() - m_paper.gutters.bottom();
        const int top = std::min(std::max(wholePixels(inches), m_paper.gutters.top()), lowest)
                        + (offsetsText() ? margins().top : 0);
        m_state.last.setY(PixelsToInchesVertical(top));
        return top;
    }
    if (inches != onNextLine && inches != onThisLine)
        return 0;
    // A line exactly at the bottom of the detail area still fits. After NewPage the result is read
    // from m_state.last again, as `line` belongs to the page before.
    const double line = m_state.last.y() + (inches == onNextLine ? GetLineHeightInches() : 0);
    if (isRecording() && m_autoPaging && m_inDetailPrinting && line > m_state.detail.bottom)
        NewPage();
    else
        m_state.last.setY(line);
    return wholePixels(m_state.last.y());
}

// `place` counts from the paper's corner.
void TMWPrintObject::putText(QPoint place, const QString &text)
{
    if (m_state.angle == 0)
        m_state.last.setX(PixelsToInchesHorizontal(place.x() + GetTextWidth(text)));
    recordFont();
    record(commText, TMWText{PixelsToInchesHorizontal(place.x()), PixelsToInchesVertical(place.y()), text,
                             GetBrushColor()});
    if (!reachesCanvas())
        return;
    // The brush gives the ground behind the letters: none if transparent, otherwise solid. Its
    // style returns afterwards.
    const QScopedValueRollback ground(m_canvas->Brush.Style, m_state.transparent ? bsClear : bsSolid);
    m_canvas->TextOut(place - QPoint(m_paper.gutters.left(), m_paper.gutters.top()), text, m_state.angle);
}

void TMWPrintObject::writeAtPixel(int x, double y, const QString &text)
{
    WriteLine(PixelsToMeasurementH(std::max(x, 0)), y, text); // never a sentinel by chance
}

void TMWPrintObject::writeWithoutTab(int x, double y, const QString &text)
{
    // The x is final here; textLeft would add the tab and push the text out of its alignment.
    const QScopedValueRollback tab(m_state.tab, 0.0);
    writeAtPixel(x, y, text);
}

void TMWPrintObject::WriteLineAlign(double y, const QString &text, int alignment, double x)
{
    const double leftMargin = PixelsToMeasurementH(margins().left);
    switch (alignment) {
    case AlignLeft:
        // Both values end up at the left margin, because textLeft lifts a smaller place up to it.
        return WriteLine(UseMarginOffset ? 0 : leftMargin, y, text);
    case AlignCenter:
        return WriteLineCenter(y, text);
    case AlignRight:
        return WriteLineRight(y, text);
    case AlignDecimal:
        return WriteLineDecimal(x, y, text);
    case AlignIndent:
        return WriteLine(leftMargin + GetIndent(), y, text);
    case AlignCenterToX:
        return WriteLineCenterToX(x, y, text);
    case AlignRightToX:
        return WriteLineRightToX(x, y, text);
    }
}

void TMWPrintObject::WriteLineCenter(double y, const QString &text)
{
    if (!beginWrite())
        return;
    const Edges edges = margins();
    // With margins at 100 and 2500 and a text 400 wide, the start is 1000 after the left margin.
    // The margin is added here only if textLeft won't do so.
    writeWithoutTab((edges.right - edges.left - GetTextWidth(text)) / 2 + (offsetsText() ? 0 : edges.left), y,
                    text);
}

void TMWPrintObject::WriteLineRight(double y, const QString &text)
{
    if (!beginWrite())
        return;
    const int gap = 4 * m_pixelsPerInch / screenResolution;
    const int x = margins().right - GetTextWidth(text) - gap - (offsetsText() ? margins().left : 0);
    writeWithoutTab(x < 0 ? margins().right : x, y, text);
}

void TMWPrintObject::WriteLineDecimal(double x, double y, const QString &text)
{
    if (beginWrite())
        writeWithoutTab(rounded(pixelsOf(x)) - GetTextWidth(text.section('.', 0, 0)), y, text);
}

void TMWPrintObject::WriteLineCenterToX(double x, double y, const QString &text)
{
    if (beginWrite())
        writeWithoutTab(rounded(pixelsOf(x)) - GetTextWidth(text) / 2, y, text);
}

void TMWPrintObject::WriteLineRightToX(double x, double y, const QString &text)
{
    if (beginWrite())
        writeWithoutTab(rounded(pixelsOf(x)) - GetTextWidth(text), y, text);
}

} // namespace printing
