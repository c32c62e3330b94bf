#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 001": how long each cell of a group lasted down to each voltage of a ladder.
ReportKind endOfTestReport();

} // namespace datamgmt
