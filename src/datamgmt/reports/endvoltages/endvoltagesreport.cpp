/*
 * Turns the chosen files into one record that both outputs share, so paper and text file show the
 * same readings. Loading comes first, and without a record nothing is printed or written. The page
 * follows, and then the text file.
 */
#include "datamgmt/reports/endvoltages/endvoltagesreport.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/endvoltages/page.h"
#include "datamgmt/reports/endvoltages/textfile.h"

namespace datamgmt {
namespace {

constexpr char reportName[] = "KVEL Report 011";
constexpr int mostFiles = 8;

class EndVoltagesPart : public FileListPart
{
public:
    using FileListPart::FileListPart;

    // At once, and without a preview.
    void print(bool, QWidget *parent) override
    {
        const auto data = loadRecord<CellDischarges>(parent, files(), readCellDischarges);
        if (!data)
            return;
        const ReportJob job{
            .title = reportName, .preview = false, .showPrintDialog = false, .parent = parent};
        const auto write = [&](printing::TMWPrintObject &Prn) -> Result<void> {
            printCellDischarges(*data, Prn);
            return {};
        };
        // The text file is written only after the print job succeeded; its own failure goes to
        // orComplain.
        if (printReport(job, write))
            orComplain(writeTextOutput(*data));
    }
};

} // namespace

ReportKind endVoltagesReport()
{
    return {reportName, mostFiles, [](Shell &shell) { return new EndVoltagesPart(shell); }};
}

} // namespace datamgmt
