#pragma once

#include "datamgmt/reports/discharges/summarypage.h"

namespace datamgmt {

// What stands on the page of "KVEL Report 003", for other programs: fields with a tab between them, and the
// locale's decimal sign. `folder` ends in a separator.
Result<void> writeTextOutput(const SummaryPage &page, const QString &folder);

} // namespace datamgmt
