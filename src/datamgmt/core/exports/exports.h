#pragma once

#include "datamgmt/core/exports/exporttable.h"
#include "platform/result.h"

#include <QStringList>

namespace datamgmt {

// In the order in which the dialogs offer them.
struct ExportFormat {
    QString ending, filter; // ".csv", "CSV files (*.csv)"
    size_t maxLines, maxColumns;
    Result<void> (*save)(const QString &path, const ExportTable &table, const ExportProgress &goOn);
};
const std::vector<ExportFormat> &exportFormats();

// Fails at once when the table is larger than a sheet of that format.
Result<void> checkSize(const ExportTable &table, const ExportFormat &format);

} // namespace datamgmt
