/*
 * Fills the header texts of a statistics window from a data file's header, with the channel number
 * written out as text.
 */
#include "datamgmt/statistics/core/header.h"

#include "formats/datafile/headerdata.h"

namespace datamgmt {

void StatisticsHeader::take(const formats::THeaderData &header)
{
    name = header.TestName;
    channel = QString::number(header.TestChan);
    tester = header.SystemID;
    procedure = header.ProcName;
    description = header.ProcDesc;
    comment = header.TestInfo;
}

} // namespace datamgmt
