#pragma once

#include "datamgmt/reports/celltest/testedcells.h"
#include "datamgmt/reports/singlecell/celldata.h"
#include "datamgmt/reports/singlecell/cellsettings.h"

namespace printing {
class TMWPrintObject;
}

namespace datamgmt {

struct CellReport {
    CellSettings settings;
    std::vector<double> VCOs;
    TestedCells tested; // the one cell
    CellRecord record;
    QImage logo;
};

// A page for each cut-off voltage.
void printCellReport(const CellReport &report, printing::TMWPrintObject &Prn);

} // namespace datamgmt
