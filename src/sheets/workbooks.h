#pragma once

#include "platform/result.h"
#include "sheets/table.h"

namespace sheets {

// The table must fit into one sheet.
Result<void> saveAsXls(const QString &path, const Table &table, const GoOn &goOn);
Result<void> saveAsXlsx(const QString &path, const Table &table, const GoOn &goOn);

} // namespace sheets
