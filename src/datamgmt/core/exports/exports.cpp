/*
 * Lists the file formats for export with their limits and the function that saves each, and checks
 * a table against such limits. A caller picks an entry, lets checkSize refuse a table that is too
 * large, and then calls its save.
 */
#include "datamgmt/core/exports/exports.h"

#include "datamgmt/core/exports/textfiles.h"
#include "sheets/workbooks.h"

#include <limits>

namespace datamgmt {

const std::vector<ExportFormat> &exportFormats()
{
    // No table exceeds this, so checkSize lets these formats pass.
    constexpr size_t any = std::numeric_limits<size_t>::max();
    static const std::vector<ExportFormat> formats{
        {".txt", "Text files (*.txt)", any, any, saveAsTabbedText},
        {".csv", "CSV files (*.csv)", any, any, saveAsCsv},
        {".xls", "Excel files (*.xls)", 65536, 256, sheets::saveAsXls},
        {".xlsx", "Excel files (*.xlsx)", 1'048'576, 16384, sheets::saveAsXlsx},
        {".xml", "XML files (*.xml)", any, any, saveAsXml},
        {".html", "HTML files (*.html)", any, any, saveAsHtml},
        {".json", "JSON files (*.json)", any, any, saveAsJson},
    };
    return formats;
}

Result<void> checkSize(const sheets::Table &table, const ExportFormat &format)
{
    const auto takes = [&](const ExportFormat &each) {
        return table.lineCount() <= each.maxLines && table.columns.size() <= each.maxColumns;
    };
    if (takes(format))
        return {};
    // Too many rows are named before too many columns. For .xls, 70000 rows and 300 columns give
    // "65536 rows, and these are 70000".
    const bool hasManyLines = table.lineCount() > format.maxLines;
    const bool fitsLargerSheet = std::ranges::any_of(
        exportFormats(), [&](const ExportFormat &each) { return each.ending == u".xlsx" && takes(each); });
    // .xlsx is advised if the whole table fits there, else .csv, which has no limit.
    return failure(QString("A sheet of an %1 file has %2 %3, and these are %4. Please use the %5 format.")
                       .arg(format.ending)
                       .arg(hasManyLines ? format.maxLines : format.maxColumns)
                       .arg(hasManyLines ? "rows" : "columns")
                       .arg(hasManyLines ? table.lineCount() : table.columns.size())
                       .arg(fitsLargerSheet ? ".xlsx" : ".csv"));
}

} // namespace datamgmt
