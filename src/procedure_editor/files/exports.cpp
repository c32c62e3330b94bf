/*
 * Writes the texts of the grid to a tab-separated file or a workbook. Both functions treat the
 * header as an ordinary first row and return the result of saving.
 */
#include "procedure_editor/files/exports.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "sheets/workbooks.h"

namespace editor {

Result<void> SaveAsTxt(const QString &FileName, const GridTexts &grid)
{
    QStringList lines;
    for (const QStringList &cells : grid) {
        const QString line = platform::trim(cells.join(u'\t'));
        // Of several empty lines in succession only the first is kept.
        if (!line.isEmpty() || lines.isEmpty() || !lines.last().isEmpty())
            lines << line;
    }
    return platform::saveLines(FileName, lines);
}

Result<void> SaveAsXLS(const QString &FileName, const GridTexts &grid)
{
    sheets::Table table{.columns = {}, .rowCount = size_t(grid.size()), .hasHeader = false};
    qsizetype widest = 0;
    // Rows may differ in length: the longest sets the number of columns, and shorter ones get
    // empty cells.
    for (const QStringList &cells : grid)
        widest = std::max(widest, cells.size());
    for (qsizetype column = 0; column < widest; ++column) {
        // The column is captured by value because the loop changes it. The grid can be captured by
        // reference, since the table is used only within this call.
        table.columns.push_back({QString(),
                                 [&grid, column](size_t row) -> sheets::Table::Cell {
                                     const QStringList &cells = grid[qsizetype(row)];
                                     return column < cells.size() ? sheets::Table::Cell(cells[column])
                                                                  : sheets::Table::Cell();
                                 },
                                 QString()});
    }
    return sheets::saveAsXlsx(FileName, table, [](double) { return true; });
}

} // namespace editor
