/*
 * The current font and the text settings are changed here, and each change is recorded for the
 * replay. The setters for name, size and style read the other values back and go through
 * SetFontInfo(); colour, angle and transparency have commands of their own.
 */
#include "printing/printobject.h"

namespace printing {

// The font is recorded as it is found, whether it was changed by a setter or through GetFont.
void TMWPrintObject::recordFont()
{
    // Setting the same font again records nothing.
    if (isRecording() && m_canvas->Font != m_recordedFont) {
        m_recordedFont = m_canvas->Font;
        record(commFont, m_recordedFont);
    }
}

void TMWPrintObject::SetFontInfo(const TFont &font)
{
    if (!m_printingOk)
        return;
    m_canvas->Font = font;
    recordFont();
}

void TMWPrintObject::SetFontName(const QString &name)
{
    SetFontInfo({name, GetFontSize(), GetFontStyle(), GetFontColor()});
}

void TMWPrintObject::SetFontSize(int points)
{
    SetFontInfo({GetFontName(), points, GetFontStyle(), GetFontColor()});
}

void TMWPrintObject::SetFontStyle(TFontStyles style)
{
    SetFontInfo({GetFontName(), GetFontSize(), style, GetFontColor()});
}

void TMWPrintObject::SetFontColor(TColor color)
{
    if (!m_printingOk)
        return;
    record(commFColor, color);
    // Both fonts get the colour, so recordFont() sees no difference and does not record the whole
    // font after commFColor.
    m_canvas->Font.Color = m_recordedFont.Color = color;
}

void TMWPrintObject::SetFontAngle(int degrees)
{
    if (!m_printingOk)
        return;
    record(commFontAngle, degrees);
    m_state.angle = degrees;
}

void TMWPrintObject::SetTransparent(bool transparent)
{
    // Works without a running job too, and clearJob() carries the value over to the next one.
    record(commTransparent, int(transparent));
    m_state.transparent = transparent;
}

void TMWPrintObject::SaveCurrentFont()
{
    if (m_printingOk)
        m_savedFonts.push_back(m_canvas->Font);
}

void TMWPrintObject::RestoreCurrentFont()
{
    if (!m_printingOk || m_savedFonts.empty())
        return;
    // Fonts saved beyond stackDepth are dropped without being set, yet still popped, so each
    // restore stays matched to its save.
    if (m_savedFonts.size() <= stackDepth)
        SetFontInfo(m_savedFonts.back());
    m_savedFonts.pop_back();
}

} // namespace printing
