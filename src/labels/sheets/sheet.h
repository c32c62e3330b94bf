#pragma once

#include "platform/result.h"

#include <span>

namespace labels {

enum class Symbol { Code128, QR };

// Where the labels sit on a sheet of them, in inches from its top left corner.
struct LabelSheet {
    double top = 0, verticalSpacing = 0, height = 0;
    double left = 0, horizontalSpacing = 0, width = 0;
    int columns = 1;

    double x(int column) const { return left + column * (width + horizontalSpacing); }
};

// A sheet that is on the market. Its lengths are texts as the operator gets them to edit.
struct SheetType {
    const char *name;
    const char *top, *verticalSpacing, *height;
    int rows;
    const char *left, *horizontalSpacing, *width;
    int columns;
    int moduleWidth; // only for QR symbols
};

std::span<const SheetType> sheetTypes(Symbol symbol);
// What counts in place of a length that is no number.
const LabelSheet &fallbackSheet(Symbol symbol);

// The room for the symbol within a label whose last line is its text.
struct SymbolBox {
    double left, top, width, height;
};
Result<SymbolBox> symbolBox(const LabelSheet &sheet, double lineHeight);

} // namespace labels
