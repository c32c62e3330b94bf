#pragma once

#include "datamgmt/core/exports/exporttable.h"
#include "platform/result.h"

namespace datamgmt {

// The table must fit into one sheet.
Result<void> saveAsXls(const QString &path, const ExportTable &table, const ExportProgress &goOn);
Result<void> saveAsXlsx(const QString &path, const ExportTable &table, const ExportProgress &goOn);

} // namespace datamgmt
