/*
 * Declares the call that draws the acceptance page on a printer object.
 */
#pragma once

#include "datamgmt/reports/acceptance/acceptancedata.h"
#include "printing/printobject.h"

namespace datamgmt {

void PrintTestDemo(const THdrData &data, printing::TMWPrintObject &Prn);

} // namespace datamgmt
