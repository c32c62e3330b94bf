#pragma once

#include "viewer/core/columns/catalogue.h"

namespace viewer {

// What the user has chosen of the columns' look.
struct ColumnChoice {
    Catalogue catalogue = firstStartCatalogue();
    bool CurrSigned = false;
    CellSize size{};
};

// One column of the grid. AUX, SMB, CAN, WF and Loop have several, told apart by `part`.
struct GridColumn {
    int entry = 0, part = 0;
    QString heading;
    int width = 0;
    bool hasChosenWidth = false; // which holds, whatever room its texts need
    QString format;
    int unit = 0;
    bool blank = false; // its unit is none of the entry's list
    double factor = 1, divisor = 1, offset = 0;
    bool signedCurrent = false; // it stands in or behind a signed Current column

    double scaled(double value) const { return value / divisor * factor + offset; }
    bool operator==(const GridColumn &) const = default;
};
using GridColumns = std::vector<GridColumn>;

GridColumns layOutColumns(const ColumnChoice &choice, const FileFacts &file);
// The entry's first column; -1 when it isn't shown.
int columnOf(const GridColumns &columns, int entry);

} // namespace viewer
