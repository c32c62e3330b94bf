/*
 * Runs a print job around a function that writes its pages: settings first, then the start, then
 * Quit() or Abort() by the result. If the job doesn't start, the function isn't called.
 */
#include "datamgmt/reports/paper/reportjob.h"

#include "datamgmt/frame/boxes.h"

namespace datamgmt {

bool printReport(const ReportJob &job,
                 const std::function<Result<void>(printing::TMWPrintObject &Prn)> &write)
{
    printing::TMWPrintObject Prn(job.parent);
    Prn.Title = job.title;
    Prn.Preview = job.preview;
    Prn.ShowPrintDialog = job.showPrintDialog;
    Prn.UseMarginOffset = false;
    Prn.GetPrinterSpecs();
    if (!Prn.Start())
        return false;
    Prn.SetTransparent(true);
    const Result<void> written = write(Prn);
    if (written)
        Prn.Quit();
    else
        Prn.Abort();
    return orComplain(written);
}

} // namespace datamgmt
