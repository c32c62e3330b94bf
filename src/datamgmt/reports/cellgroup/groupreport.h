#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 009": the cells of a group compared at up to five cut-off voltages, in tables and graphs.
ReportKind groupReport();

} // namespace datamgmt
