#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 002": when each cell came down to three end voltages, and what it had delivered by then.
ReportKind threeVoltagesReport();
// "KVEL Report 003": the same for one cut-off voltage, with its voltage at rest and after five minutes.
ReportKind cutOffReport();
// "KVEL Report 005": the first charge and the first discharge of each cell.
ReportKind firstCycleReport();

} // namespace datamgmt
