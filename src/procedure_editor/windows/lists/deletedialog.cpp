/*
 * Lists the local procedures and moves the marked ones to the trash. Those that can't be moved
 * there are offered for deletion for good in a second question. Afterwards the list is read again
 * and the dialog stays open for more. The table keeps no texts of its own in this code: its row
 * numbers are indexes into m_files.
 */
#include "procedure_editor/windows/lists/deletedialog.h"

#include "platform/files/files.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/files/master.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

class TfrmDeleteProc final : public Dialog
{
public:
    explicit TfrmDeleteProc(QWidget *parent) : Dialog("frmDeleteProc", "Delete Procedure", parent)
    {
        // The cells read m_files whenever they are asked, so a new list needs no new model.
        m_model = new TableModel(
            {{.title = "Procedure", .cell = [this](int row) { return m_files[row].FileName; }},
             {.title = "Description", .cell = [this](int row) { return m_files[row].FileDesc; }}});
        LoadGrid();
        m_table = add(tableView("Procedures", m_model), 1);
        m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
        m_table->setSelectionMode(QAbstractItemView::ContiguousSelection);
        m_table->horizontalHeader()->setStretchLastSection(true);
        m_table->selectRow(0);
        searchByTyping(*m_table);
        addButton("DeleteBtn", "&Delete", [this] { deleteSelected(); });
        m_cancel = addButton("CancelBtn", "&Cancel", [this] { reject(); });
        setEscapeButton(m_cancel);
        resize(563, 422);
    }

private:
    void LoadGrid()
    {
        // Files first, then the count: the model must not have more rows than m_files has entries.
        m_files = listLocalProcedures();
        m_model->refresh(int(m_files.size()));
    }

    void deleteSelected()
    {
        const QModelIndexList rows = m_table->selectionModel()->selectedRows();
        if (rows.isEmpty()
            || !confirmCarefully("You are about to delete the selected files.  Do you want to proceed?",
                                 platform::Severity::Warning, platform::Button::Cancel))
            return;
        QStringList refused, reasons;
        // m_files stays as it is during the loop, so the row numbers remain right although files
        // disappear.
        for (const QModelIndex &row : rows) {
            const QString path = systemSettings().ProcPath + u'\\' + m_files[row.row()].FileName;
            // A file that is gone although moving it failed counts as done, for instance when
            // something else has deleted it meanwhile.
            if (const auto moved = platform::moveToTrash(path); !moved && platform::fileExists(path)) {
                refused << path;
                reasons << moved.error();
            }
        }
        if (!refused.isEmpty())
            offerToDelete(refused, reasons.first()); // that of all: there may be hundreds
        m_table->clearSelection(); // other files move into these rows
        LoadGrid();
        m_cancel->setText("E&xit");
    }

    static void offerToDelete(const QStringList &paths, const QString &reason)
    {
        // One path gives "it", three give "these 3 files".
        const QString what = paths.size() == 1 ? "it" : QString("these %1 files").arg(paths.size());
        if (!confirmCarefully(QString("%1\n\nDo you want to delete %2 for good?").arg(reason, what)))
            return;
        // A failure doesn't stop the others; all of them are told in one box at the end.
        QStringList failures;
        for (const QString &path : paths) {
            if (const Result<void> removed = platform::removeFile(path); !removed)
                failures << removed.error();
        }
        if (!failures.isEmpty())
            warn(failures.join(u'\n'));
    }

    TProcData m_files;
    TableModel *m_model;
    QTableView *m_table;
    QPushButton *m_cancel;
};

} // namespace

void runDeleteDialog(QWidget *parent)
{
    TfrmDeleteProc dialog(parent);
    runModal(dialog);
}

} // namespace editor
