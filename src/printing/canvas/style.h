#pragma once

#include <QColor>
#include <QString>

#include <cmath>

// Colours, fonts, pens and brushes as plain values, cheap enough to be recorded by the hundred thousand.
namespace printing {

using TColor = qint32; // red in the low byte, then green and blue

inline constexpr TColor clBlack = 0x000000, clWhite = 0xFFFFFF, clGray = 0x808080, clSilver = 0xC0C0C0,
                        clRed = 0x0000FF, clGreen = 0x008000, clBlue = 0xFF0000, clNavy = 0x800000,
                        clYellow = 0x00FFFF;

inline QColor toQColor(TColor color)
{
    return {color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF};
}

inline TColor toColor(const QColor &color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}

// `share` runs from 0 at the first colour to 1 at the last.
inline TColor blend(TColor first, TColor last, double share)
{
    TColor mixed = 0;
    for (const int shift : {0, 8, 16})
        mixed |= int(std::lrint(std::lerp(first >> shift & 0xFF, last >> shift & 0xFF, share))) << shift;
    return mixed;
}

enum TFontStyle : quint8 { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
using TFontStyles = quint8;

struct TFont {
    QString Name = QStringLiteral("Arial");
    int Size = 8; // points
    TFontStyles Style = 0;
    TColor Color = clBlack;

    bool operator==(const TFont &) const = default;
};

enum TPenStyle : quint8 { psSolid, psDash, psDot, psDashDot, psDashDotDot, psClear, psInsideFrame };

enum TPenMode : quint8 {
    pmBlack,
    pmWhite,
    pmNop,
    pmNot,
    pmCopy,
    pmNotCopy,
    pmMergePenNot,
    pmMaskPenNot,
    pmMergeNotPen,
    pmMaskNotPen,
    pmMerge,
    pmNotMerge,
    pmMask,
    pmNotMask,
    pmXor,
    pmNotXor,
};

struct TPen {
    TColor Color = clBlack;
    int Width = 1; // pixels of the canvas
    TPenStyle Style = psSolid;
    TPenMode Mode = pmCopy;
};

enum TBrushStyle : quint8 {
    bsSolid,
    bsClear,
    bsHorizontal,
    bsVertical,
    bsFDiagonal,
    bsBDiagonal,
    bsCross,
    bsDiagCross,
};

struct TBrush {
    TColor Color = clWhite;
    TBrushStyle Style = bsSolid;
};

// A flood spreads over the given colour, or up to it.
enum TFillStyle : quint8 { fsSurface, fsBorder };

} // namespace printing
