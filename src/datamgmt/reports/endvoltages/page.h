/*
 * Offers the printed page as a single call on a print object.
 */
#pragma once

#include "datamgmt/reports/endvoltages/celldischarges.h"

namespace printing {
class TMWPrintObject;
}

namespace datamgmt {

void printCellDischarges(const CellDischarges &data, printing::TMWPrintObject &Prn);

} // namespace datamgmt
