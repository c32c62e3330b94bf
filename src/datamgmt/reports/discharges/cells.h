#pragma once

#include "datamgmt/reports/core/reportfile.h"
#include "datamgmt/reports/core/reportreading.h"
#include "datamgmt/reports/discharges/cellheader.h"
#include "datamgmt/reports/discharges/summarypage.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {

// What a report found in a data file.
struct CellResult {
    formats::THeaderData header;
    formats::DateTime lastTime = 0;
    std::vector<std::optional<double>> values; // of its row
    std::vector<GraphCurve> curves;
};

// How the test began: with what the end voltages are chosen by.
struct CellBeginning {
    formats::THeaderData header;
    double voltage = 0; // of the first record
    double OCV = 0;     // at rest before the discharge, or else the same
};
Result<CellBeginning> cellBeginningOf(const QString &path, const GoOn &goOn);

// Gives each file its row, and those that were read their curves. Returns the header
// of them all.
CellHeader addCells(SummaryPage &page, const QStringList &files, std::vector<std::optional<CellResult>> cells,
                    const std::function<CellHeader(const formats::THeaderData &)> &headerOf);

void giveColors(std::vector<GraphCurve> &curves);

// With the limits, or else around the curves.
GraphAxis horizontalAxis(const QString &title, const AxisLimits &limits, const QString &mask,
                         const SummaryPage &page);
GraphAxis verticalAxis(const QString &title, const AxisLimits &limits, double div, const QString &mask,
                       const SummaryPage &page, size_t axis = 0);

} // namespace datamgmt
