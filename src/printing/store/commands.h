#pragma once

#include "printing/canvas/style.h"

#include <QImage>

#include <array>
#include <memory>
#include <variant>
#include <vector>

// What a job records. Every position and length is in inches.
namespace printing {

// The numbers are those of the report file.
enum CommandSet : quint8 {
    commLine,
    commNewLine,
    commNewPage,
    commGraphic,
    commWritePage,
    commDetailArea,
    commFont,
    commFooterDim,
    commFooterInf,
    commGraphicFile,
    commHeaderDim,
    commHeaderInf,
    commLineWidth,
    commMargins,
    commOrient,
    commPageNumber,
    commTab,
    commTopOfPage,
    commSetY,
    commText,
    commColumn,
    commSetPrint,
    commGetPrint,
    commSizeLetter,
    commSizeLegal,
    commAutoPageTrue,
    commAutoPageFalse,
    commSaveY,
    commRestoreY,
    commFColor,
    commBColor,
    commPColor,
    commMoveTo,
    commLineTo,
    commEllipse,
    commBrushStyle,
    commFloodFill,
    commFillRect,
    commFrameRect,
    commArc,
    commPie,
    commPolyLine,
    commPolygon,
    commMeasure,
    commPStyle,
    commPMode,
    commFontAngle,
    commColRight,
    commWriteRight,
    commIndent,
    commTransparent,
    commRoundRect,
    commRightToX,
    commCenterToX,
    commGradient,
};
static_assert(commText == 19 && commFrameRect == 38 && commGradient == 54);

// Two corners; for commMargins left, top, right and bottom.
struct Corners {
    double X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
};

struct TMWLine {
    Corners ends;
    int LineWidth = 0;
};

struct TMWDetail {
    double top = 0, bottom = 0;
};

struct TMWText {
    double X = 0, Y = 0; // of commText: from the paper's corner, with margin and tab inside
    QString Text;
    TColor BrushColor = clWhite;
};

struct TMWColumn {
    int Number = 0;
    double XPosition = 0, Length = 0;
};

struct TMWColRight {
    int ColumnNumber = 0;
    double Y = 0;
    QString Text;
};

struct TMWFloodFill {
    double X = 0, Y = 0;
    TColor Color = clBlack;
    TFillStyle FillStyle = fsSurface;
};

struct TMWGradient {
    Corners area;
    TColor begColor = clBlack, endColor = clBlack;
    int Direction = 0;
};

// The box of the header or the footer.
struct BandBox {
    Corners area;
    bool Boxed = false;
    int LineWidth = 0;
    TColor Shading = clBlack;
};

// A line of the header or the footer, or the page number's.
struct BandLine {
    int Line = 0;
    double YPosition = 0;
    QString Text;
    int Alignment = 0;
    TFont Font;
    bool IncludeTotal = false;
};

struct TMWGraphic {
    double X = 0, Y = 0, width = 0, height = 0;
    QPointF margin; // the offset that was in force
    QImage Picture;
    int ImageType = 1; // 1 a bitmap, 2 an icon; 3 and 4 the same under UseOldGraphicStore
};

using Values = std::vector<double>; // x and y in turn

// Large fields that few commands have lie outside, so that a command stays small.
template<typename T>
using Outside = std::shared_ptr<const T>;

// Which fields go with which code shows in layout/replay.cpp.
struct TMWPrintCommand {
    using Fields = std::variant<std::monostate, int, double, QPointF, Corners, Values, TFont, TMWLine,
                                TMWDetail, TMWText, TMWColumn, TMWColRight, TMWFloodFill, TMWGradient,
                                BandBox, Outside<BandLine>, Outside<TMWGraphic>>;

    CommandSet Command;
    Fields fields;
};
static_assert(sizeof(TMWPrintCommand) <= 64);

inline constexpr int columnCount = 50;

// The settings that outlast a command, apart from font, pen and brush. Lengths in inches.
struct LayoutState {
    Corners margins; // positions from the paper's top left corner
    TMWDetail detail;
    QPointF last;        // the end of the last text, and the current line
    QPointF penPosition; // as the caller gave it, without the margins
    double tab = 0;
    double indent = 0;
    int angle = 0;
    bool transparent = false;
    std::array<TMWColumn, columnCount> columns;
};

// What was in force when a page began: with it, any page can be played without those before it.
struct PageStart {
    TFont font;
    TPen pen;
    TBrush brush;
    LayoutState layout;
};

} // namespace printing
