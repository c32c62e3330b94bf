/*
 * Plays the recorded commands of one page back onto the current canvas. PrintPage restores the
 * state the page started with, then offers each command to replaySetting, replayPosition and
 * replayText, which answer whether it was theirs, and leaves the rest to replayDrawing. Most
 * commands end in the same methods that the program calls when it prints, so those must see inches
 * as the measure while a page is played. Page numbers are the exception to one command at a time,
 * as they take the place of a later text.
 */
#include "printing/layout/failures.h"
#include "printing/layout/pagenumber.h"
#include "printing/layout/replayfailures.h"
#include "printing/printobject.h"

#include <QScopedValueRollback>

namespace printing {
namespace {

// Throws std::bad_variant_access if the command holds other fields than its code calls for;
// PrintPage catches that and reports it by the code.
template<typename Fields>
const Fields &as(const TMWPrintCommand &command)
{
    return std::get<Fields>(command.fields);
}

} // namespace

// Everything a page depends on comes from page.start, so pages can be played singly and in any
// order.
void TMWPrintObject::PrintPage(const TMWPageList &page, int number, bool actualPrint)
{
    if (m_mode != Mode::Replaying || !m_printingOk)
        return;
    // These three put their values back at each way out, including an exception. The measure
    // becomes inches because the recorded lengths are in inches; ShowTotalPages keeps its value
    // for now and is only saved.
    const QScopedValueRollback printing(m_pageIsPrinting, actualPrint);
    const QScopedValueRollback measure(m_measure, mtInches);
    const QScopedValueRollback showsTotal(ShowTotalPages);
    m_canvas->Font = page.start.font;
    m_canvas->Pen = page.start.pen;
    m_canvas->Brush = page.start.brush;
    m_state = page.start.layout;
    // A line saved on a page played earlier must not be restored on this one.
    m_savedLines.clear();
    if (actualPrint && OnPrintPage)
        OnPrintPage(*m_canvas, number);
    if (AutoPageFeed)
        SetTopOfPage();

    for (int at = 0; at < page.Count(); ++at) {
        const TMWPrintCommand &command = page.Items[at];
        try {
            // The index itself moves to the text that the number replaced, and the loop goes on
            // behind it.
            if (command.Command == commWritePage)
                at = replayPageNumber(page, at, number);
            else if (!replaySetting(command) && !replayPosition(command) && !replayText(command))
                replayDrawing(command);
        } catch (const std::exception &) {
            // One failed command costs a message and not the page. A code without a message is
            // thrown on to the caller.
            if (!replayFailureOf(command.Command))
                throw;
            tell(replayFailureOf(command.Command));
        }
    }
}

// Writes the number in the place of the next text, and returns where that lies.
int TMWPrintObject::replayPageNumber(const TMWPageList &page, int at, int number)
{
    // With commWritePage at 5 and the next commText at 8, the number is written in place of item 8
    // and 8 is returned, so items 6 and 7 are not played. Without a recorded line or a later text,
    // the index comes back unchanged and nothing is written.
    const auto *recorded = std::get_if<Outside<BandLine>>(&page.Items[at].fields);
    const auto placeholder =
        std::find_if(page.Items.begin() + at, page.Items.end(), [](const TMWPrintCommand &command) {
            return command.Command == commText || command.Command == commWriteRight;
        });
    if (!recorded || placeholder == page.Items.end()) // a report file keeps neither
        return at;
    const BandLine &line = **recorded;
    // The total goes in only if the line asks for it. Should there be no text, value() throws and
    // PrintPage reports the failure.
    const QString text = pageNumberText(line.Text, number,
                                        line.IncludeTotal ? std::optional(m_pages->TotalPages) : std::nullopt)
                             .value();
    // A left text keeps its recorded place. A right-justified one takes over only the height,
    // since its start depends on the width of the new number.
    if (placeholder->Command == commText)
        replayWrite(as<TMWText>(*placeholder), text);
    else
        WriteLineRight(as<TMWText>(*placeholder).Y, text);
    return int(placeholder - page.Items.begin());
}

// Margin and tab are inside the recorded place. Only the printer's gutters still move a text, which would be
// lost.
void TMWPrintObject::replayWrite(const TMWText &recorded, const QString &text)
{
    const QRect printable({m_paper.gutters.left(), m_paper.gutters.top()}, m_paper.printableSize());
    // At 300 pixels an inch with a left gutter of 50, a text at 0.1 inches would start at 30 and
    // is moved to 50, while one at 1 inch stays at 300. Nested min and max also cope with an empty
    // printable area, whose right edge lies left of its left one; std::clamp does not allow that.
    const QPoint place(std::min(std::max(wholePixels(recorded.X), printable.left()), printable.right()),
                       std::min(std::max(wholePixels(recorded.Y), printable.top()), printable.bottom()));
    const QScopedValueRollback ground(m_canvas->Brush.Color, recorded.BrushColor);
    // Keeps the recorded height in inches, not the one limited to the printable area.
    m_state.last.setY(recorded.Y);
    putText(place, text);
}

// clang-format off
bool TMWPrintObject::replaySetting(const TMWPrintCommand &command)
{
    switch (command.Command) {
    case commFont: SetFontInfo(as<TFont>(command)); break;
    case commFColor: SetFontColor(as<int>(command)); break;
    case commFontAngle: SetFontAngle(as<int>(command)); break;
    case commTransparent: SetTransparent(as<int>(command)); break;
    case commPColor: SetPenColor(as<int>(command)); break;
    case commPStyle: SetPenStyle(TPenStyle(as<int>(command))); break;
    case commPMode: SetPenMode(TPenMode(as<int>(command))); break;
    case commLineWidth: SetLineWidth(as<int>(command)); break;
    case commBColor: SetBrushColor(as<int>(command)); break;
    case commBrushStyle: SetBrushStyle(TBrushStyle(as<int>(command))); break;
    // Set directly and not through SetOrientation, which would go on to followChosenPaper and
    // could change the paper in the middle of a page.
    case commOrient: m_chosenPaper.orientation = TPrinterOrientation(as<int>(command)); break;
    case commAutoPageTrue: SetAutoPaging(true); break;
    case commAutoPageFalse: SetAutoPaging(false); break;
    case commHeaderDim: setBandBox(m_header, commHeaderDim, as<BandBox>(command)); break;
    case commFooterDim: setBandBox(m_footer, commFooterDim, as<BandBox>(command)); break;
    case commHeaderInf: setBandLine(m_header, commHeaderInf, *as<Outside<BandLine>>(command)); break;
    case commFooterInf: setBandLine(m_footer, commFooterInf, *as<Outside<BandLine>>(command)); break;
    case commPageNumber: {
        const BandLine &line = *as<Outside<BandLine>>(command);
        SetPageNumberInfo(line.YPosition, line.Text, line.Alignment, line.IncludeTotal, line.Font);
        break;
    }
    default: return false;
    }
    return true;
}

bool TMWPrintObject::replayPosition(const TMWPrintCommand &command)
{
    switch (command.Command) {
    // Margins were recorded in inches and go straight to the method that takes inches; the setters
    // below rely on the measure PrintPage has set.
    case commMargins: setMarginInches(as<Corners>(command)); break;
    case commDetailArea: SetDetailTopBottom(as<TMWDetail>(command).top, as<TMWDetail>(command).bottom); break;
    case commNewLine: NextLine(); break;
    case commTopOfPage: SetTopOfPage(); break;
    case commSetY: SetYPosition(as<double>(command)); break;
    case commSaveY: SaveCurrentY(); break;
    case commRestoreY: RestoreCurrentY(); break;
    case commTab: SetTab(as<double>(command)); break;
    case commIndent: SetIndent(as<double>(command)); break;
    case commMoveTo: MoveTo(as<QPointF>(command).x(), as<QPointF>(command).y()); break;
    case commColumn: {
        const auto &given = as<TMWColumn>(command);
        CreateColumn(given.Number, given.XPosition, given.Length);
        break;
    }
    default: return false;
    }
    return true;
}

bool TMWPrintObject::replayText(const TMWPrintCommand &command)
{
    // Fetched only when a case asks for it: commColRight and the codes of other groups hold
    // different fields, and fetching at once would throw.
    const auto text = [&]() -> const TMWText & { return as<TMWText>(command); };
    switch (command.Command) {
    // Only plain text has margin and tab inside its recorded place; the justified ones below are
    // placed anew by their own methods.
    case commText: replayWrite(text(), text().Text); break;
    case commWriteRight: WriteLineRight(text().Y, text().Text); break;
    case commRightToX: WriteLineRightToX(text().X, text().Y, text().Text); break;
    case commCenterToX: WriteLineCenterToX(text().X, text().Y, text().Text); break;
    case commColRight: {
        const auto &given = as<TMWColRight>(command);
        WriteLineColumnRight(given.ColumnNumber, given.Y, given.Text);
        break;
    }
    default: return false;
    }
    return true;
}

void TMWPrintObject::replayDrawing(const TMWPrintCommand &command)
{
    // Spreads the four corners into the arguments of a drawing method and appends what else it
    // takes, such as the line width or the gradient's colours.
    const auto drawIn = [this](auto draw, const Corners &area, auto... more) {
        (this->*draw)(area.X1, area.Y1, area.X2, area.Y2, more...);
    };
    const auto value = [&](size_t index) { return as<Values>(command).at(index); };
    switch (command.Command) {
    case commLine: return drawIn(&TMWPrintObject::DrawLine, as<TMWLine>(command).ends, as<TMWLine>(command).LineWidth);
    case commLineTo: return LineTo(as<QPointF>(command).x(), as<QPointF>(command).y());
    case commFillRect: return drawIn(&TMWPrintObject::FillRect, as<Corners>(command));
    case commFrameRect: return drawIn(&TMWPrintObject::FrameRect, as<Corners>(command));
    case commEllipse: return drawIn(&TMWPrintObject::Ellipse, as<Corners>(command));
    case commRoundRect: return RoundRect(value(0), value(1), value(2), value(3), value(4), value(5));
    case commArc: case commPie: return drawSector(command.Command, as<Values>(command));
    case commPolyLine: return PolyLine(as<Values>(command));
    case commPolygon: return Polygon(as<Values>(command));
    // Calls drawPicture and not PrintGraphic, because the stored picture is already in inches and
    // carries its margin.
    case commGraphic: return drawPicture(*as<Outside<TMWGraphic>>(command));
    case commFloodFill: {
        const auto &flood = as<TMWFloodFill>(command);
        return FloodFill(flood.X, flood.Y, flood.Color, flood.FillStyle);
    }
    case commGradient: {
        const auto &bands = as<TMWGradient>(command);
        return drawIn(&TMWPrintObject::GradientFill, bands.area, bands.begColor, bands.endColor, bands.Direction);
    }
    // Codes that no group knows, commMeasure among them, pass without effect.
    default: return;
    }
}
// clang-format on

} // namespace printing
