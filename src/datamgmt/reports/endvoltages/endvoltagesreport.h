#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

// "KVEL Report 011": what the cells of a group delivered down to two end voltages, on paper and in a text
// file.
ReportKind endVoltagesReport();

} // namespace datamgmt
