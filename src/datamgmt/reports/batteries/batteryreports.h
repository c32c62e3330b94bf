#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 004": a label for each battery, with the course of its voltage and the verdict.
ReportKind labelReport();
// "KVEL Report 006": a chart for each battery, two on a page.
ReportKind batteryChartReport();

} // namespace datamgmt
