/*
 * Gathers the kinds of report into one list and runs the dialog in which the operator picks and
 * prints one.
 */
#include "datamgmt/reports/catalogue/customreports.h"

#include "datamgmt/reports/acceptance/acceptancereport.h"
#include "datamgmt/reports/batteries/batteryreports.h"
#include "datamgmt/reports/cellgroup/groupreport.h"
#include "datamgmt/reports/dialog/customreportdlg.h"
#include "datamgmt/reports/discharges/dischargereports.h"
#include "datamgmt/reports/endoftest/endoftestreport.h"
#include "datamgmt/reports/endvoltages/endvoltagesreport.h"
#include "datamgmt/reports/singlecell/singlecellreport.h"

namespace datamgmt {

// In the order of their names.
std::vector<ReportKind> reportKinds()
{
    // The order is kept by hand, so a new report has to be inserted at the place of its name.
    return {endOfTestReport(),  threeVoltagesReport(), cutOffReport(),     labelReport(),
            firstCycleReport(), batteryChartReport(),  acceptanceReport(), groupReport(),
            singleCellReport(), endVoltagesReport()};
}

void printCustomReport(Shell &shell, QWidget *parent)
{
    TCustomReportDlg dialog(shell, reportKinds(), parent);
    // The dialog holds the choice, so it prints itself, and only after it was accepted.
    if (runModal(dialog))
        dialog.print();
}

} // namespace datamgmt
