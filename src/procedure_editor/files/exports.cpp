#include "procedure_editor/files/exports.h"

#include "platform/files.h"
#include "platform/text.h"

#include <QTemporaryDir>

#include <xlsxwriter.h>

namespace editor {

Result<void> SaveAsTxt(const QString &FileName, const GridTexts &grid)
{
    QStringList lines;
    for (const QStringList &cells : grid) {
        const QString line = platform::trim(cells.join(u'\t'));
        if (!line.isEmpty() || lines.isEmpty() || !lines.last().isEmpty())
            lines << line;
    }
    return platform::replaceLines(FileName, lines);
}

Result<void> SaveAsXLS(const QString &FileName, const GridTexts &grid)
{
    const auto cannotWrite = [&](const QString &reason) {
        return failure(QString("Cannot write \"%1\": %2").arg(FileName, reason));
    };
    const QTemporaryDir folder; // the library writes in place, and only to a file
    if (!folder.isValid())
        return cannotWrite(folder.errorString());
    const QString draft = folder.filePath("draft.xlsx");
    lxw_workbook *workbook = workbook_new(draft.toUtf8().constData());
    if (!workbook)
        return cannotWrite(lxw_strerror(LXW_ERROR_MEMORY_MALLOC_FAILED));

    lxw_worksheet *sheet = workbook_add_worksheet(workbook, nullptr);
    lxw_error error = sheet ? LXW_NO_ERROR : LXW_ERROR_MEMORY_MALLOC_FAILED;
    for (qsizetype row = 0; row < grid.size(); ++row) {
        for (qsizetype column = 0; !error && column < grid[row].size(); ++column) {
            error = worksheet_write_string(sheet, lxw_row_t(row), lxw_col_t(column),
                                           grid[row][column].toUtf8().constData(), nullptr);
        }
    }
    const lxw_error closed = workbook_close(workbook);
    if (error || closed)
        return cannotWrite(lxw_strerror(error ? error : closed));
    return platform::copyFile(draft, FileName);
}

} // namespace editor
