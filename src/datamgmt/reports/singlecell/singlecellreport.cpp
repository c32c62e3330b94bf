#include "datamgmt/reports/singlecell/singlecellreport.h"

#include "datamgmt/reports/singlecell/cellform.h"

namespace datamgmt {
namespace {

class SingleCellPart : public FileListPart
{
public:
    using FileListPart::FileListPart;

    void print(bool, QWidget *parent) override
    {
        TKVELReport010 form(shell(), parent);
        if (form.InitReport(files().first()))
            runModal(form);
    }
};

} // namespace

ReportKind singleCellReport()
{
    return {"KVEL Report 010", 1, [](Shell &shell) { return new SingleCellPart(shell); }};
}

} // namespace datamgmt
