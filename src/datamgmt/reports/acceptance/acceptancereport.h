#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 007": what cells of a batch deliver in the cold, at room temperature and in the heat.
ReportKind acceptanceReport();

} // namespace datamgmt
