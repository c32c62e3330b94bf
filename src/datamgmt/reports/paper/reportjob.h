#pragma once

#include "platform/result.h"
#include "printing/printobject.h"

namespace datamgmt {

struct ReportJob {
    QString title; // of the print job
    bool preview = true;
    bool showPrintDialog = true;
    QWidget *parent = nullptr;
};

// Runs `write` on the pages of a job, which begin with the printer's paper; positions count from the paper's
// corner. Then shows the pages, or prints them. Where `write` fails, nothing is printed and the operator is
// told why. Whether there were pages.
bool printReport(const ReportJob &job,
                 const std::function<Result<void>(printing::TMWPrintObject &Prn)> &write);

} // namespace datamgmt
