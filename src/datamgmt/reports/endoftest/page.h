/*
 * Declares the call that puts a loaded record on paper.
 */
#pragma once

#include "datamgmt/reports/endoftest/reportdata.h"
#include "printing/printobject.h"

namespace datamgmt {

void PrintEndOfTestReport(const TReportData &data, printing::TMWPrintObject &Prn);

} // namespace datamgmt
