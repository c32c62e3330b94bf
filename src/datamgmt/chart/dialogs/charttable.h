#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/frame/table/datatable.h"

namespace datamgmt {

// The drawn points of one data file: number, X, and a column for each curve. A curve with an X of its own
// brings that too.
DataTable tableOf(const ChartKind &kind, const ChartContent &content, const PlotPtr &plot,
                  const TDataFileRec &file);

} // namespace datamgmt
