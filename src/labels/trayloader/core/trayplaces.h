#pragma once

#include "labels/trayloader/core/settings.h"

#include <vector>

namespace trayloader {

struct CellData {
    int CellNum = -1;      // -1: no cell sits here
    QString CellName;      // its barcode; empty until it is scanned
    int printedNumber = 0; // on the tray, where that isn't CellNum

    // As people know the place.
    int shownNumber() const { return printedNumber > 0 ? printedNumber : CellNum; }
};

// The places of a tray, row by row from the top left corner. Columns and rows count from 0.
struct TrayPlaces {
    int columns = 0, rows = 0;
    int combined = 1; // channels of a cell, which has the number of its first one
    std::vector<CellData> cells;

    CellData &at(int column, int row) { return cells.at(size_t(row * columns + column)); }
    bool isCell(int number) const;
    int placeOf(int CellNum) const; // -1 without such a cell
    int nextCell() const;           // the number behind all that have a barcode
    // The place without a barcode that has the lowest number above this one; -1 where all have one.
    int firstFree(int above = 0) const;
};

Result<TrayPlaces> trayPlaces(const SystemSettings &settings);

} // namespace trayloader
