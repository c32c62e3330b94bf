/*
 * Holds the messages for commands that fail while a page is replayed, and looks them up by command
 * code. PrintPage asks only after it has caught an exception: a message means that it tells the
 * user and goes on with the next command, a null pointer that it throws the exception on. Adding
 * or removing an entry therefore changes how a failure is handled, not just its wording.
 */
#include "printing/layout/replayfailures.h"

#include <algorithm>

namespace printing {
namespace {

struct Failure {
    CommandSet code;
    const char *message;
};

// The order is free, but the first entry with a code wins. commSaveY, commRestoreY and the two
// automatic paging codes have no entry, so their exceptions leave PrintPage. Some codes share a
// wording, as commWriteRight and commRightToX do, so a message does not always tell which command
// failed.
constexpr Failure failures[] = {
    {commLine, "Error in Line Drawing command."},
    {commNewLine, "Error in Next Line command."},
    {commGraphic, "Error in Graphics Drawing routine."},
    {commWritePage, "Error writing page number information."},
    {commDetailArea, "Error in Setting Detail Top/Bottom settings."},
    {commFont, "Error in Changing Font information"},
    {commFooterDim, "Error in Setting Footer Dimensions."},
    {commFooterInf, "Error in Setting Footer Information."},
    {commHeaderDim, "Error in Setting Header Dimensions."},
    {commHeaderInf, "Error in Setting Header Information."},
    {commLineWidth, "Error in Setting Line Width."},
    {commMargins, "Error in Setting Margins."},
    {commOrient, "Error in Setting Page Orientation."},
    {commPageNumber, "Error Setting Page Number Information."},
    {commTab, "Error Setting Tab."},
    {commTopOfPage, "Error Setting Top of Page."},
    {commSetY, "Error Setting Vertical Position."},
    {commText, "Error Writing Line of Text."},
    {commColumn, "Error Creating Column Setting."},
    {commFColor, "Error in Font Color change."},
    {commBColor, "Error in Brush Color change."},
    {commPColor, "Error in Pen Color change."},
    {commMoveTo, "Error in MoveTo command."},
    {commLineTo, "Error in LineTo command."},
    {commEllipse, "Error in Ellipse command."},
    {commBrushStyle, "Error Setting Brush Style."},
    {commFloodFill, "Error in FloodFill command."},
    {commFillRect, "Error in FillRect command."},
    {commFrameRect, "Error in FrameRect command."},
    {commArc, "Error in Arc command."},
    {commPie, "Error in Pie command."},
    {commPolyLine, "Error in PolyLine command."},
    {commPolygon, "Error in Polygon command."},
    {commPStyle, "Error setting pen style."},
    {commPMode, "Error setting pen mode."},
    {commFontAngle, "Error setting font angle."},
    {commColRight, "Error writing right justified column text."},
    {commWriteRight, "Error writing right justified text."},
    {commIndent, "Error setting indent value."},
    {commTransparent, "Error setting transparent mode."},
    {commRoundRect, "Error in FrameRect command."},
    {commRightToX, "Error writing right justified text."},
    {commCenterToX, "Error writing center justified text."},
    {commGradient, "Error drawing gradient."},
};

} // namespace

// commTab gives "Error Setting Tab.", commSaveY gives null. The text is a literal that lives as
// long as the program, so callers may keep the pointer and must not free it.
const char *replayFailureOf(CommandSet code)
{
    const auto *found = std::ranges::find(failures, code, &Failure::code);
    return found != std::end(failures) ? found->message : nullptr;
}

} // namespace printing
