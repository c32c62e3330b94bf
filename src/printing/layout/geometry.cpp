/*
 * The layout state of a page is kept here: margins, detail area, last text position, tab, indent
 * and columns. Coordinates come in the caller's measure and are stored in inches, which are also
 * what is recorded. NextLine() moves the position down and, while recording with automatic paging,
 * starts a new page at the end of the detail area. Before a job has started, most setters return
 * without effect.
 */
#include "printing/layout/failures.h"
#include "printing/printobject.h"

namespace printing {

// The result is in pixels and never reaches into the gutters: a left margin at 10 with a gutter of
// 25 gives 25.
TMWPrintObject::Edges TMWPrintObject::margins() const
{
    const QMargins &gutters = m_paper.gutters;
    const Corners &lines = m_state.margins;
    return {std::max(wholePixels(lines.X1), gutters.left()), std::max(wholePixels(lines.Y1), gutters.top()),
            std::min(wholePixels(lines.X2), m_paper.size.width() - gutters.right()),
            std::min(wholePixels(lines.Y2), m_paper.size.height() - gutters.bottom())};
}

// All four values are positions counted from the sheet's top left corner, so right and bottom are
// not widths; SetPageMargins() takes those.
void TMWPrintObject::SetMargins(double top, double bottom, double left, double right)
{
    if (!m_printingOk)
        return;
    if (m_mode != Mode::Image)
        return setMarginInches({inchesOf(left), inchesOf(top), inchesOf(right), inchesOf(bottom)});
    const auto whole = [this](double margin) {
        return PixelsToInchesHorizontal(truncated(pixelsOf(margin)));
    };
    // A picture has no far edges of its own; margins() cuts these values down to the paper.
    constexpr double pictureEdge = std::numeric_limits<int>::max();
    m_state.margins = {whole(std::max(left, 0.0)), whole(std::max(top, 0.0)), pictureEdge, pictureEdge};
    ReadPageMetrics();
}

void TMWPrintObject::setMarginInches(Corners given)
{
    // Recorded as given, before the values are fitted to the present paper.
    record(commMargins, given);
    // Zero or less stands for the last printable position, and larger values are cut to it. With
    // an edge at 825 pixels and 100 pixels per inch, 0 and 9 both become 8.25, while 7 stays.
    const auto within = [this](double margin, int edge) {
        const double last = PixelsToInchesHorizontal(edge);
        return margin <= 0 ? last : std::min(margin, last);
    };
    m_state.margins = {given.X1, given.Y1, within(given.X2, m_paper.size.width() - m_paper.gutters.right()),
                       within(given.Y2, m_paper.size.height() - m_paper.gutters.bottom())};
}

void TMWPrintObject::SetPageMargins(double left, double top, double right, double bottom)
{
    // Turns distances from the far edges into positions: on a sheet 11 inches high, a bottom
    // margin of 1 inch becomes 10.
    SetMargins(top, PixelsToMeasurementV(m_paper.size.height()) - bottom, left,
               PixelsToMeasurementH(m_paper.size.width()) - right);
}

void TMWPrintObject::SetDetailTopBottom(double top, double bottom)
{
    if (!m_printingOk)
        return;
    m_state.detail = {inchesOf(top), inchesOf(bottom)};
    record(commDetailArea, m_state.detail);
    // One line above the area, so that the next step down by a line lands on its top.
    m_state.last.setY(m_state.detail.top - GetLineHeightInches());
}

double TMWPrintObject::GetYPosition() const
{
    return inMeasure(m_state.last.y()) - (UseMarginOffset ? PixelsToMeasurementV(margins().top) : 0);
}

void TMWPrintObject::SetYPosition(double y)
{
    if (!m_printingOk)
        return;
    m_state.last.setY(inchesOf(y));
    record(commSetY, m_state.last.y());
}

void TMWPrintObject::SetTopOfPage()
{
    if (!m_printingOk)
        return;
    record(commTopOfPage);
    m_state.last = {PixelsToInchesHorizontal(margins().left),
                    m_state.detail.top + (UseMarginOffset ? PixelsToInchesVertical(margins().top) : 0)};
}

void TMWPrintObject::NextLine()
{
    if (!m_printingOk)
        return;
    m_state.last.ry() += GetLineHeightInches();
    // Looks one line ahead. With a detail bottom of 10 and lines of 0.2, a position of 9.9 would
    // end at 10.1 and starts a page, while 9.7 does not. commNewLine is left out in the first case
    // because NewPage() sets the position itself.
    if (isRecording() && m_autoPaging && m_state.detail.bottom < m_state.last.y() + GetLineHeightInches())
        NewPage();
    else
        record(commNewLine);
    m_state.last.setX(PixelsToInchesHorizontal(margins().left));
}

void TMWPrintObject::NewLines(quint16 number)
{
    constexpr double onTheEdge = 0.001;
    for (int line = 0; line < number; ++line) {
        NextLine();
        // The position is a sum of fractions and seldom meets the edge exactly, hence the
        // tolerance. Lines still to come are dropped there.
        if (std::abs(m_state.last.y() - m_state.detail.bottom) < onTheEdge)
            break;
    }
}

int TMWPrintObject::GetLinesLeft() const
{
    return std::max(rounded((m_state.detail.bottom - m_state.last.y()) / GetLineHeightInches()), 0);
}

int TMWPrintObject::GetLinesInDetailArea() const
{
    // Whole lines count: 900 pixels with lines of 40 give 22.
    return wholePixels(m_state.detail.bottom - m_state.detail.top) / GetLineHeightPixels();
}

void TMWPrintObject::SaveCurrentY()
{
    if (!m_printingOk)
        return;
    record(commSaveY);
    m_savedLines.push_back(m_state.last.y());
}

void TMWPrintObject::RestoreCurrentY()
{
    if (!m_printingOk)
        return;
    // Recorded even when nothing is saved, just as each save is, so the replay meets the same
    // sequence of calls.
    record(commRestoreY);
    if (m_savedLines.empty())
        return;
    // Positions saved beyond stackDepth are popped without being used, as with the fonts.
    if (m_savedLines.size() <= stackDepth)
        m_state.last.setY(m_savedLines.back());
    m_savedLines.pop_back();
}

void TMWPrintObject::SetTab(double tab)
{
    if (!m_printingOk)
        return;
    m_state.tab = inchesOf(tab);
    record(commTab, m_state.tab);
}

void TMWPrintObject::SetIndent(double indent)
{
    // Needs no running job; clearJob() keeps the indent.
    m_state.indent = inchesOf(indent);
    record(commIndent, m_state.indent);
}

void TMWPrintObject::CreateColumn(int number, double x, double length)
{
    if (!m_printingOk)
        return;
    if (number < 1 || number > columnCount)
        return tell(QString("Column value must be between 1 and %1.").arg(columnCount));
    // Columns are numbered from 1 but stored from 0.
    m_state.columns[number - 1] = {number, inchesOf(x), inchesOf(length)};
    record(commColumn, column(number));
}

const TMWColumn &TMWPrintObject::column(int number) const
{
    // Stands in for a number out of range, so callers always get a valid reference. It is static
    // because it is returned by reference.
    static constexpr TMWColumn none;
    return number >= 1 && number <= columnCount ? m_state.columns[number - 1] : none;
}

int TMWPrintObject::GetColumnsPerLine() const
{
    // The lower limit of 1 keeps a zero text width from dividing by zero.
    return (margins().right - margins().left) / std::max(GetTextWidth("B"), 1);
}

} // namespace printing
