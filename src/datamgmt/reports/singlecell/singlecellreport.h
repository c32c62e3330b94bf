#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 010": how one cell was discharged, with a page for each cut-off voltage.
ReportKind singleCellReport();

} // namespace datamgmt
