#pragma once

#include "labels/trayloader/core/settings.h"

#include <vector>

namespace trayloader {

struct CellData {
    int CellNum = -1; // -1: no cell sits here
    QString CellName; // its barcode; empty until it is scanned
};

// The places of a tray, row by row from the top left corner. Columns and rows count from 0.
struct TrayPlaces {
    int columns = 0, rows = 0;
    std::vector<CellData> cells;

    CellData &at(int column, int row) { return cells.at(size_t(row * columns + column)); }
    int placeOf(int CellNum) const; // -1 without such a cell
    int lastLoadedCell() const;     // the highest number with a barcode; 0 for an empty tray
};

Result<TrayPlaces> trayPlaces(const SystemSettings &settings);

} // namespace trayloader
