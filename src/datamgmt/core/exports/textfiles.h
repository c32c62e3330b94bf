#pragma once

#include "datamgmt/core/exports/exporttable.h"
#include "platform/result.h"

namespace datamgmt {

Result<void> saveAsTabbedText(const QString &path, const ExportTable &table, const ExportProgress &goOn);
Result<void> saveAsCsv(const QString &path, const ExportTable &table, const ExportProgress &goOn);
Result<void> saveAsXml(const QString &path, const ExportTable &table, const ExportProgress &goOn);
Result<void> saveAsHtml(const QString &path, const ExportTable &table, const ExportProgress &goOn);
Result<void> saveAsJson(const QString &path, const ExportTable &table, const ExportProgress &goOn);

} // namespace datamgmt
