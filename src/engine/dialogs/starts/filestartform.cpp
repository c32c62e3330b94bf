/*
 * Shows a window in which the operator loads a tab separated start file, edits its rows in a table
 * and starts them. The rows live in m_rows, and the table's columns read and write them through
 * callbacks by row and field number, so the model has to be refreshed whenever the rows are
 * replaced. Starting checks the rows first, then asks for the right to start, and accepts the
 * window before the starts run. The last folder sits in the unit's state and so outlives the
 * window.
 */
#include "engine/dialogs/starts/filestartform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/starts/procedurelist.h"
#include "engine/dialogs/starts/startfile.h"
#include "engine/prompts/rights.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/windowslot.h"

#include <QPointer>
#include <QTableView>

namespace engine::dialogs {
namespace {

using namespace widgets;
using platform::Severity;

struct FileStart {
    WindowSlot window;
    QString LastFolder;
};

constinit UnitOf<FileStart> state;

// Gives the names as the operator sees them in the list, with the extension of the files cut off.
QStringList procedureNames()
{
    QStringList names = procedureFiles();
    std::ranges::transform(names, names.begin(), start::withoutExtension);
    return names;
}

void showInfo()
{
    platform::notify(
        {.text =
             "The start file is a TAB separated text file with a line for each channel to start and these "
             "columns:\nChannel\nFile name\nTest procedure\nC-rate\nWeight\nComment\n\n"
             "The details can be modified when loaded.",
         .severity = Severity::Information});
}

class TFileStartForm : public Dialog
{
public:
    TFileStartForm() : Dialog("TFileStartForm", "Start tests with data from file")
    {
        constexpr int visibleRows = 16;
        add(row({button("OpenBtn", "&Load start file", [this] { load(); }),
                 button("InfoBtn", "&Info", showInfo), stretch}));
        m_model = new TableModel(makeColumns());
        m_grid = add(tableView("Grid", m_model), 1);
        showAllColumns(*m_grid, visibleRows);
        // A single click is enough to edit a cell.
        connect(m_grid, &QTableView::clicked, m_grid, qOverload<const QModelIndex &>(&QTableView::edit));
        add(label("NoteLabel", "File name max. 200 characters"));
        add(label("CRateLabel",
                  "C-Rate: the current of 1C in amperes, such as 2 for a cell of 2 Ah. Weight: in grams."));
        addButton(
            "StartBtn", "&Start", [this] { base::guarded(Place::FileStart, [this] { start(); }); },
            QDialogButtonBox::AcceptRole);
        addButton(
            "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);
        setRows({});
    }

private:
    std::vector<Column> makeColumns()
    {
        std::vector<Column> columns{
            {.title = "Channel", .choices = [](int) { return startableChannels(); }, .widest = "0000000"},
            {.title = "File name", .widest = "The name of a test's data file"},
            {.title = "Procedure",
             .choices = [](int) { return procedureNames(); },
             .widest = "The name of a procedure"},
            {.title = "C-Rate", .widest = "0.00000"},
            {.title = "Weight", .widest = "0.00000"},
            {.title = "Comment", .widest = "A comment on the test and its cell"}};
        // Ties column n to field n of a row, so the columns above must stand in the order of the
        // field numbers. `field` is captured by value, as it changes with each pass.
        for (int field = 0; field < StartField::Count; ++field) {
            columns[field].cell = [this, field](int row) { return m_rows[row][field]; };
            columns[field].store = [this, field](int row, const QString &text) {
                m_rows[row][field] = text;
                return true;
            };
        }
        return columns;
    }

    void setRows(std::vector<StartRow> rows)
    {
        // The model is emptied before m_rows is replaced, so that it cannot ask for a row that no
        // longer exists.
        m_model->refresh(0);
        m_rows = std::move(rows);
        // One blank row is left in an empty table, so that a start can be typed in without a file.
        if (m_rows.empty())
            m_rows.emplace_back();
        m_model->refresh(int(m_rows.size()));
    }

    void load()
    {
        const std::optional<QString> path = chooseFileToOpen(
            this, {.start = state->LastFolder, .filters = {"Text files (*.txt)", "All (*.*)"}});
        if (!path)
            return;
        // Remembered before the file is read, so a file that fails to load still sets the folder
        // for the next choice.
        state->LastFolder = platform::folderOf(*path);
        const Result<std::vector<StartRow>> rows = LoadStartFile(*path);
        // A failed load clears the table too, down to the one blank row, and then the error is
        // shown.
        setRows(rows.value_or(std::vector<StartRow>()));
        if (!rows)
            platform::notify({.text = rows.error(), .severity = Severity::Error});
    }

    void start()
    {
        m_grid->setFocus();                        // which stores the cell that is being edited
        const std::vector<StartRow> rows = m_rows; // the check polls, which may let an edit through
        if (const std::optional<RowRefusal> refusal = CheckStartRows(rows)) {
            // Moves the operator to the cell that was refused; the window stays open with all
            // entries.
            m_grid->setCurrentIndex(m_model->index(refusal->row, refusal->field));
            return platform::notify({.text = refusal->text, .severity = Severity::Warning});
        }
        const QPointer window(this); // the login lets a shutdown through
        if (!prompts::mayStart(channelsOf(rows)) || !window)
            return;
        // From here on only the local copy of the rows is used, so the starts need nothing from
        // the closed window.
        accept();
        startRows(rows);
    }

    std::vector<StartRow> m_rows;
    TableModel *m_model = nullptr;
    QTableView *m_grid = nullptr;
};

} // namespace

Unit &fileStartUnit()
{
    return state;
}

extern "C" void ShowFileStartForm()
{
    base::guarded(Place::FileStart,
                  [] { state->window.open([] { return new TFileStartForm; }, Qt::NonModal); });
}

} // namespace engine::dialogs
