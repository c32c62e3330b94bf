#pragma once

#include "datamgmt/reports/dialog/reportpart.h"

namespace datamgmt {

std::vector<ReportKind> reportKinds();

// "Print Custom Report" in the windows' menus.
void printCustomReport(Shell &shell, QWidget *parent);

} // namespace datamgmt
