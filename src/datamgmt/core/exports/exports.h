#pragma once

#include "platform/result.h"
#include "sheets/table.h"

#include <QStringList>

namespace datamgmt {

// In the order in which the dialogs offer them.
struct ExportFormat {
    QString ending, filter; // ".csv", "CSV files (*.csv)"
    size_t maxLines, maxColumns;
    Result<void> (*save)(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);
};
const std::vector<ExportFormat> &exportFormats();

// Fails at once when the table is larger than a sheet of that format.
Result<void> checkSize(const sheets::Table &table, const ExportFormat &format);

} // namespace datamgmt
