#include "datamgmt/core/exports/exports.h"

#include "datamgmt/core/exports/textfiles.h"
#include "sheets/workbooks.h"

#include <limits>

namespace datamgmt {

const std::vector<ExportFormat> &exportFormats()
{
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
    if (table.lineCount() > format.maxLines)
        return failure(
            QString("A sheet of an %1 file has %2 rows, and these are %3. Please use the .csv format.")
                .arg(format.ending)
                .arg(format.maxLines)
                .arg(table.lineCount()));
    if (table.columns.size() > format.maxColumns)
        return failure(
            QString("A sheet of an %1 file has %2 columns, and these are %3. Please use the .csv format.")
                .arg(format.ending)
                .arg(format.maxColumns)
                .arg(table.columns.size()));
    return {};
}

} // namespace datamgmt
