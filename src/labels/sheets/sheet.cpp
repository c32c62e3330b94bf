#include "labels/sheets/sheet.h"

#include <algorithm>
#include <array>

namespace labels {

std::span<const SheetType> sheetTypes(Symbol symbol)
{
    static constexpr std::array linear{
        SheetType{"Avery 5160", "0.5", "0.0", "1", 10, "0.20", "0.12", "2.625", 3, 0},
        SheetType{"Avery A4 J8362", "0.5", "0.0", "1.335", 8, "0.20", "0.12", "3.902", 2, 0},
    };
    static constexpr std::array square{
        SheetType{"Avery 94103 1\"", "0.50", "0.10", "1.15", 8, "0.56", "0.25", "1.00", 6, 4},
        SheetType{"Avery 94106 1.5\"", "0.50", "0.40", "1.65", 5, "0.49", "0.50", "1.50", 4, 6},
    };
    return symbol == Symbol::QR ? square : linear;
}

const LabelSheet &fallbackSheet(Symbol symbol)
{
    // Columns aren't set here and stay at the default of 1.
    static constexpr LabelSheet linear{.top = 0.5,
                                       .verticalSpacing = 0.12,
                                       .height = 0.5,
                                       .left = 0.5,
                                       .horizontalSpacing = 0.12,
                                       .width = 0.5};
    static constexpr LabelSheet square{.top = 0.5,
                                       .verticalSpacing = 0.1,
                                       .height = 1.15,
                                       .left = 0.54,
                                       .horizontalSpacing = 0.25,
                                       .width = 1};
    return symbol == Symbol::QR ? square : linear;
}

Result<SymbolBox> symbolBox(const LabelSheet &sheet, double lineHeight)
{
    constexpr double inset = 0.1; // of the label, on each side
    // Zero is allowed, as labels may touch each other. Width and height are left to the test of
    // the box below.
    if (std::min({sheet.top, sheet.left, sheet.verticalSpacing, sheet.horizontalSpacing}) < 0)
        return failure("The margins and spacings of a label sheet can't be below 0.");
    // A label of 2.625 by 1 inch with a line height of 0.15 gives a box at 0.2625 and 0.1, 2.1
    // wide and 0.8 - 0.15 = 0.65 high. The line of text then fits between the box and the lower
    // inset.
    const SymbolBox box{.left = sheet.width * inset,
                        .top = sheet.height * inset,
                        .width = sheet.width * (1 - 2 * inset),
                        .height = sheet.height * (1 - 2 * inset) - lineHeight};
    if (box.width <= 0 || box.height <= 0)
        return failure("The labels are too small: there is no room for a symbol. Please check their sizes.");
    return box;
}

} // namespace labels
