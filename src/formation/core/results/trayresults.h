#pragma once

#include "formation/core/settings.h"
#include "formats/formation/formationfile.h"

#include <functional>

namespace formation {

// The grade of a cell that reached `capacity`: 1 for the best, one more than there are limits for the last.
int gradeOf(std::span<const double> limits, double capacity);

// Where a cell sits, and the number printed there.
struct CellPlace {
    int column = 0, row = 0; // 0 for a channel without a place in the tray
    quint16 CellNo = 0;
};
// For each channel of the tray.
Result<std::vector<CellPlace>> cellPlacesOf(const formats::FormationFile &tray);

// The copies of the data files that this tray's channels have left; empty names where there is none.
QStringList dataFilesOf(const TShellSettings &settings, const formats::FormationFile &tray,
                        const QString &testName);

// Whether the cell has gone through a charge or discharge, or ended its test. Also when that can't be read.
bool hasBeenFormed(const QString &dataFile);
// Whether a cell that gets no current, as while its electrolyte soaks in, has had an hour for it, come to
// `nextStep` or ended its test. The record of a stop doesn't tell: one right behind the start may have none.
bool hasRested(const QString &dataFile, int nextStep);

// What one data file says of its cell, with the grade that its end gives: 0 for a good one.
formats::FormCellData readCell(const QString &dataFile, int gradeStep);

// Reads and grades the tray's cells, in the order of their channels. Empty when `goOn` has said no.
std::vector<formats::FormCellData> gradeTray(const formats::FormationFile &tray, const QStringList &dataFiles,
                                             std::span<const CellPlace> places,
                                             const std::function<bool()> &goOn);

} // namespace formation
