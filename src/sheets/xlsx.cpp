/*
 * Writes a table with libxlsxwriter to a draft in a temporary folder, checks the draft and then
 * replaces the target with its bytes. The check opens the workbook as a zip archive and looks at
 * how its parts end. A cancelled, failed or incomplete export thus returns before the target is
 * touched.
 */
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "sheets/workbooks.h"

#include <QTemporaryDir>

#include <gsf/gsf-infile-zip.h>
#include <gsf/gsf-input-memory.h>
#include <xlsxwriter.h>

namespace sheets {
namespace {

// The library doesn't notice when the disk is full; then parts of the workbook lack their ends.
bool isWhole(GsfInput *part)
{
    // What is no container, or can't have children, gives a negative number and is judged by its
    // last byte. A folder without children counts as whole.
    const int children = GSF_IS_INFILE(part) ? gsf_infile_num_children(GSF_INFILE(part)) : -1;
    if (children < 0) {
        const gsf_off_t size = gsf_input_size(part);
        const guint8 *last = nullptr;
        if (size > 0 && !gsf_input_seek(part, size - 1, G_SEEK_SET))
            last = gsf_input_read(part, 1, nullptr);
        // The parts are XML: one that ends in "</worksheet>" passes, one cut off after "<v>3.1"
        // doesn't. An empty or unreadable part leaves the pointer null and fails too.
        return last && (*last == '>' || *last == '\n');
    }
    for (int i = 0; i < children; ++i) {
        GsfInput *child = gsf_infile_child_by_index(GSF_INFILE(part), i);
        // Kept in a variable so that the child can be released before the early return.
        const bool isGood = child && isWhole(child);
        if (child)
            g_object_unref(child);
        if (!isGood)
            return false;
    }
    return true;
}

bool isWholeWorkbook(const QByteArray &bytes)
{
    // With false the input doesn't own the bytes, so they must outlive it.
    GsfInput *memory =
        gsf_input_memory_new(reinterpret_cast<const guint8 *>(bytes.constData()), bytes.size(), false);
    GsfInfile *parts = gsf_infile_zip_new(memory, nullptr);
    const bool isGood = parts && isWhole(GSF_INPUT(parts));
    for (gpointer object : {gpointer(parts), gpointer(memory)}) {
        if (object)
            g_object_unref(object);
    }
    return isGood;
}

} // namespace

Result<void> saveAsXlsx(const QString &path, const Table &table, const GoOn &goOn)
{
    const auto cannotWrite = [&](const QString &reason) {
        return failure(QString("Cannot write \"%1\": %2").arg(path, reason));
    };
    const QTemporaryDir folder; // the library writes in place, and only to a file
    if (!folder.isValid())
        return cannotWrite(folder.errorString());
    const QString draft = folder.filePath("draft.xlsx");
    // The option wants a pointer to changeable characters, so the path needs a buffer of its own
    // that lives through the call.
    QByteArray drafts = folder.path().toUtf8();
    const platform::NumbersWithPoint numbers; // a comma would spoil the workbook
    lxw_workbook_options options{};
    // Rows then go to disk as soon as a later one begins, so cells must be written row by row, as
    // the loop below does.
    options.constant_memory = true;
    options.tmpdir = drafts.data();
    lxw_workbook *workbook = workbook_new_opt(draft.toUtf8().constData(), &options);
    lxw_worksheet *sheet = workbook ? workbook_add_worksheet(workbook, "Chart") : nullptr;
    lxw_error error = sheet ? LXW_NO_ERROR : LXW_ERROR_MEMORY_MALLOC_FAILED;
    bool isCancelled = false;
    const size_t lineCount = table.lineCount();
    for (size_t line = 0; line < lineCount && !error && !isCancelled; ++line) {
        // After a no, this line is still written before the loop ends.
        isCancelled = !goOn(double(line) / double(lineCount));
        for (size_t column = 0; column < table.columns.size() && !error; ++column) {
            const Table::Cell cell = table.cell(line, column);
            const auto row = lxw_row_t(line);
            const auto place = lxw_col_t(column);
            if (const auto *number = std::get_if<double>(&cell); number && std::isfinite(*number))
                error =
                    worksheet_write_number(sheet, row, place, table.shownNumber(column, *number), nullptr);
            else if (const auto *text = std::get_if<QString>(&cell))
                error = worksheet_write_string(sheet, row, place, text->toUtf8().constData(), nullptr);
        }
    }
    // Needed after an error or a cancellation as well, since closing also frees the workbook.
    const lxw_error closed = workbook ? workbook_close(workbook) : LXW_NO_ERROR;
    if (isCancelled)
        return failure("The export was cancelled.");
    if (error || closed)
        return cannotWrite(lxw_strerror(error ? error : closed));
    return platform::readFile(draft).and_then([&](const QByteArray &bytes) -> Result<void> {
        if (!isWholeWorkbook(bytes))
            return cannotWrite("the disk for temporary files is full.");
        return platform::replaceFile(path, bytes);
    });
}

} // namespace sheets
