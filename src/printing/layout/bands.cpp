/*
 * The header, footer and page number are kept here and drawn when a page is completed. Each setter
 * does two things: it stores its values for the drawing of the coming pages, and it records them
 * with positions in inches for the replay. completePage() then calls WriteHeader(), WriteFooter()
 * and WritePageNumber() in that order. These put back the font they found, so the report's own
 * text is not affected.
 */
#include "platform/texts/text.h"
#include "printing/layout/failures.h"
#include "printing/layout/pagenumber.h"
#include "printing/printobject.h"

#include <QScopedValueRollback>

namespace printing {
namespace {

BandLine shortened(BandLine line)
{
    constexpr int longestText = 240;
    line.Text = platform::fromAnsi(platform::toAnsi(line.Text)).left(longestText);
    return line;
}

} // namespace

void TMWPrintObject::SetHeaderDim(double left, double top, double right, double bottom, bool boxed,
                                  int lineWidth, TColor shading)
{
    setBandBox(m_header, commHeaderDim, {{left, top, right, bottom}, boxed, lineWidth, shading});
}

void TMWPrintObject::SetFooterDim(double left, double top, double right, double bottom, bool boxed,
                                  int lineWidth, TColor shading)
{
    setBandBox(m_footer, commFooterDim, {{left, top, right, bottom}, boxed, lineWidth, shading});
}

void TMWPrintObject::setBandBox(Band &band, CommandSet code, BandBox box)
{
    if (!m_printingOk)
        return;
    // The band takes the box before the conversion, as it is drawn later with coordinates in the
    // caller's measure; just the recorded copy is in inches.
    band.box = box;
    box.area = inchesOfArea({box.area.X1, box.area.Y1}, {box.area.X2, box.area.Y2});
    record(code, box);
}

void TMWPrintObject::SetHeaderInfo(int line, double y, const QString &text, int alignment, const TFont &font)
{
    setBandLine(m_header, commHeaderInf, {line, y, text, alignment, font});
}

void TMWPrintObject::SetFooterInfo(int line, double y, const QString &text, int alignment, const TFont &font)
{
    setBandLine(m_footer, commFooterInf, {line, y, text, alignment, font});
}

void TMWPrintObject::setBandLine(Band &band, CommandSet code, BandLine line)
{
    // Lines count from 1; a number outside the band's lines is ignored.
    if (!m_printingOk || line.Line < 1 || line.Line > std::ssize(band.lines))
        return;
    // shortened() works on a copy, so the drawn line is cut to 240 characters while the recorded
    // one keeps its full text.
    band.lines[line.Line - 1] = shortened(line);
    line.YPosition = inchesOf(line.YPosition);
    record(code, std::make_shared<const BandLine>(line));
}

void TMWPrintObject::SetPageNumberInfo(double y, const QString &format, int alignment, bool includeTotal,
                                       const TFont &font)
{
    // A format without "%d", in either case, leaves the former page number setting in force.
    if (!m_printingOk || !format.contains("%d", Qt::CaseInsensitive))
        return;
    m_pageNumber = shortened({0, y, format, alignment, font});
    // The choice lives in the option and not in m_pageNumber, so WritePageNumber() reads it afresh
    // for each page.
    ShowTotalPages = includeTotal;
    record(commPageNumber,
           std::make_shared<const BandLine>(BandLine{0, inchesOf(y), format, alignment, font, includeTotal}));
}

void TMWPrintObject::drawBandBox(const BandBox &box)
{
    const auto [left, top, right, bottom] = box.area;
    // Without Boxed nothing is drawn, whatever the shading. A shading not above clBlack gives the
    // bare outline.
    if (box.Boxed && box.Shading > clBlack)
        DrawBoxShade(left, top, right, bottom, box.LineWidth, box.Shading);
    else if (box.Boxed)
        DrawBox(left, top, right, bottom, box.LineWidth);
}

void TMWPrintObject::WriteHeader()
{
    drawBandBox(m_header.box);
    SaveCurrentFont();
    const Corners area = m_header.box.area;
    // Lines are placed against the header's box: with X1 = 1 and X2 = 7, centred text has its
    // middle at 4. An alignment other than these three writes nothing.
    for (const BandLine &line : m_header.lines) {
        if (line.Text.isEmpty())
            continue;
        SetFontInfo(line.Font);
        if (line.Alignment == AlignLeft)
            WriteLine(area.X1, line.YPosition, line.Text);
        else if (line.Alignment == AlignCenter)
            WriteLineCenterToX((area.X1 + area.X2) / 2, line.YPosition, line.Text);
        else if (line.Alignment == AlignRight)
            WriteLineRightToX(area.X2, line.YPosition, line.Text);
    }
    RestoreCurrentFont();
}

void TMWPrintObject::WriteFooter()
{
    // Paging is off because the footer is written while a page is being completed; a line low on
    // the sheet must not begin another page from in here.
    const QScopedValueRollback paging(m_autoPaging, false);
    SaveCurrentFont();
    drawBandBox(m_footer.box);
    for (const BandLine &line : m_footer.lines) {
        if (line.Text.isEmpty())
            continue;
        SetFontInfo(line.Font);
        WriteLineAlign(line.YPosition, line.Text, line.Alignment, 0);
    }
    RestoreCurrentFont();
}

void TMWPrintObject::WritePageNumber()
{
    // beginWrite() is called first, so OnFirstPage can fire here even if no page number is
    // printed.
    if (!beginWrite() || !PrintPageNumbers || m_pageNumber.Text.isEmpty())
        return;
    BandLine line = m_pageNumber;
    line.IncludeTotal = ShowTotalPages && m_mode != Mode::Direct; // there nobody knows the total yet
    // While recording, TotalPages counts the pages begun so far, so this text is provisional.
    const std::optional<QString> text =
        pageNumberText(line.Text, CurrentPageNumber(),
                       line.IncludeTotal ? std::optional(m_pages->TotalPages) : std::nullopt);
    if (!text)
        return tell("Error in page number formatting.");
    // Tested before the font is saved, so that this return leaves no font on the stack.
    if (line.Alignment < AlignLeft || line.Alignment > AlignRight)
        return;

    const QScopedValueRollback paging(m_autoPaging, false);
    SaveCurrentFont();
    SetFontInfo(line.Font);
    // What is recorded now only holds the place for the text with the final total.
    record(commWritePage, std::make_shared<const BandLine>(line));
    // Right alignment needs the text's width: with a right margin at 800 pixels and a text of 60,
    // x is 740, less the left margin if offsetsText() holds.
    if (line.Alignment == AlignCenter)
        WriteLineCenter(line.YPosition, *text);
    else if (line.Alignment == AlignLeft)
        writeWithoutTab(margins().left, line.YPosition, *text);
    else
        writeWithoutTab(margins().right - GetTextWidth(*text) - (offsetsText() ? margins().left : 0),
                        line.YPosition, *text);
    RestoreCurrentFont();
}

} // namespace printing
