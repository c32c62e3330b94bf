/*
 * Declares one function for each text format; they share the signature of ExportFormat::save, so
 * the list of formats can point to them, and a goOn that returns false cancels the export.
 */
#pragma once

#include "platform/result.h"
#include "sheets/table.h"

namespace datamgmt {

Result<void> saveAsTabbedText(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);
Result<void> saveAsCsv(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);
Result<void> saveAsXml(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);
Result<void> saveAsHtml(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);
Result<void> saveAsJson(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn);

} // namespace datamgmt
