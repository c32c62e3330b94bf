#pragma once

#include "datamgmt/frame/table/datatable.h"

namespace datamgmt {

// "RecNum: 12; PCycle: 1; CCycle: 1; Date and Time: ..."
QString spectrumLine(const formats::TImpedData &spectrum);

// All that was measured at each frequency. Without a spectrum only the header.
DataTable tableOf(const QString &path, const formats::TImpedData *spectrum);

} // namespace datamgmt
