/*
 * Lets the user choose a procedure to open and returns its local path, or nothing. Without a
 * master directory only the local files are listed. Otherwise both directories are compared first,
 * and the rows show what differs; with AutoSync the differences are settled before the dialog
 * opens, else the user does it there by row or all at once. If the comparison fails or is given
 * up, the local list takes its place.
 */
#include "procedure_editor/windows/lists/opendialog.h"

#include "platform/time/datetime.h"
#include "printing/printer/printer.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/windows/print/printouts.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/longwork.h"

using namespace widgets;

namespace editor {
namespace {

// LocalNames shows names and descriptions and has no buttons to synchronize; Local shows all four
// columns of the local files; Both adds the same four for the master.
enum class Sides { LocalNames, Local, Both };

// Tells of a failure itself and returns nothing, so the callers go on either way and show what the
// rows say then.
void synchronize(QWidget *parent, const std::function<Result<void>()> &work)
{
    Result<void> done;
    runInBackground(parent, "Synchronizing directories...", [&](Progress &) { done = work(); });
    if (!done)
        complain(done.error());
}

// True without a question when there is nothing to remove. `otherWay` is put in front of the final
// full stop, so it has to begin with a blank.
bool mayRemove(int procedures, int companions, const QString &otherWay = {})
{
    return procedures + companions == 0
           || confirmCarefully(
               QString(
                   "%1 procedure(s) and %2 FRA, CAN, Regimes or WF profile(s) to be removed. Please click "
                   "Yes to proceed, or No to cancel%3.")
                   .arg(procedures)
                   .arg(companions)
                   .arg(otherWay),
               platform::Severity::Question);
}

class TfrmOpenProc final : public Dialog
{
public:
    TfrmOpenProc(QWidget *parent, MasterComparison comparison, Sides sides)
        : Dialog("frmOpenProc", "Select Procedure", parent), m_comparison(std::move(comparison))
    {
        addTable(sides);
        setEnterButton(addButton("OpenBtn", "Open", [this] {
            // Without a current row Open does nothing, as after a search by letter. An empty list
            // can be accepted, and chosenPath() gives nothing then.
            if (currentRow() || rows().empty())
                accept();
        }));
        setEscapeButton(addButton("CancelBtn", "Cancel", [this] { reject(); }));
        addButton(
            "PrintBtn", "Print", [this] { print(); }, QDialogButtonBox::ResetRole);
        if (sides != Sides::LocalNames) {
            addButton(
                "SyncButton", "Synchronize", [this] { synchronizeRow(); }, QDialogButtonBox::ResetRole)
                ->setToolTip("Copies the selected procedure from the master, "
                             "or deletes it here if the master doesn't have it");
            addButton(
                "SyncAllButton", "Synchronize All", [this] { synchronizeAll(); }, QDialogButtonBox::ResetRole)
                ->setToolTip("Copies all red procedures from the master and deletes the blue ones here");
        }
        resize(sides == Sides::Both ? 1240 : sides == Sides::Local ? 865 : 640, 520);
    }

    std::optional<QString> chosenPath()
    {
        // A row that only the master has can be accepted too, but there is no local file to open,
        // so the result is empty.
        const SyncRow *row = currentRow();
        if (!row || !row->local)
            return {};
        return m_comparison.procedures.local + u'\\' + row->local->FileName;
    }

private:
    std::vector<SyncRow> &rows() { return m_comparison.procedures.rows; }

    // Null when no row is current. The pointer leads into the vector of rows and is lost once
    // synchronizeAll() replaces the comparison.
    SyncRow *currentRow()
    {
        return m_table->currentIndex().isValid() ? &rows()[m_table->currentIndex().row()] : nullptr;
    }

    // `side` picks the local or the master file of a row, so the same four columns serve both.
    void addColumns(std::vector<widgets::Column> &columns, const QString &title,
                    std::optional<ListedFile> SyncRow::*side)
    {
        const auto add = [&](const QString &heading, QString (*textOf)(const ListedFile &)) {
            // Looks up the row each time it is asked, so refreshing the model is enough after rows
            // have changed. A side without a file gives an empty text.
            columns.push_back({heading, [this, side, textOf](int index) {
                                   const SyncRow &row = rows()[index];
                                   const QColor ink = row.mark == SyncMark::Update    ? Qt::red
                                                      : row.mark == SyncMark::Removed ? Qt::blue
                                                                                      : QColor();
                                   return Cell(row.*side ? textOf(*(row.*side)) : QString(), ink);
                               }});
        };
        add(title, [](const ListedFile &file) { return file.FileName; });
        add("Description", [](const ListedFile &file) { return file.FileDesc; });
        add("Time Stamp", [](const ListedFile &file) { return platform::dateTimeText(file.TimeStamp); });
        add("Size (bytes)", [](const ListedFile &file) { return QString::number(file.Size); });
    }

    void addTable(Sides sides)
    {
        // Least widths for the four columns of a side. The remainder makes them serve the master
        // as well: column 5 takes widths[1], so 200.
        constexpr std::array widths = {150, 200, 150, 70};
        std::vector<widgets::Column> columns;
        addColumns(columns, sides == Sides::LocalNames ? "Procedure" : "Local Procedures", &SyncRow::local);
        // Keeps the name and the description.
        if (sides == Sides::LocalNames)
            columns.resize(2);
        if (sides == Sides::Both)
            addColumns(columns, "Master Procedures", &SyncRow::master);
        m_model = new TableModel(std::move(columns));
        m_table = add(tableView("Procedures", m_model), 1);
        // Comes before the widths, as there would be no rows to measure otherwise.
        m_model->refresh(int(rows().size()));
        m_table->resizeColumnToContents(0);
        for (int column = 0; column < m_model->columnCount(); ++column)
            m_table->setColumnWidth(column,
                                    std::max(m_table->columnWidth(column), widths[column % widths.size()]));
        m_table->horizontalHeader()->setSectionResizeMode(1, sides == Sides::Both ? QHeaderView::Interactive
                                                                                  : QHeaderView::Stretch);
        m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
        m_table->selectRow(0);
        searchByTyping(*m_table, [this](QChar letter) { scrollNear(letter); });
        m_table->setFocus();
        connect(m_table, &QTableView::doubleClicked, this, &QDialog::accept);
    }

    // Without a mark: Enter would open what nobody asked for.
    void scrollNear(QChar letter)
    {
        const int row = rowForKey(rows(), -1, letter);
        // Takes away the current row along with the marking, so currentRow() is null until the
        // user picks one.
        m_table->selectionModel()->clear();
        m_table->scrollTo(m_model->index(row, 0), QAbstractItemView::PositionAtTop);
    }

    // Both work on a copy: the table paints its rows meanwhile.
    void synchronizeRow()
    {
        // A row that only exists here counts as one removal and is asked about. With any other the
        // count is 0, and the work starts at once.
        if (SyncRow *row = currentRow(); row && mayRemove(row->local && !row->master, 0)) {
            SyncRow changed = *row;
            synchronize(this, [&] { return m_comparison.procedures.synchronize(changed); });
            *row = std::move(changed);
            // Also after a failure: the row is written back as far as the work has changed it.
            m_model->refresh(int(rows().size()));
        }
    }

    void synchronizeAll()
    {
        // The question counts the companions, too, because all of them are synchronized in one go.
        if (!mayRemove(m_comparison.procedures.removals(), m_comparison.companionRemovals()))
            return;
        MasterComparison changed = m_comparison;
        synchronize(this, [&] { return changed.synchronizeAll(); });
        m_comparison = std::move(changed);
        m_model->refresh(int(rows().size()));
    }

    void print()
    {
        TProcData files;
        // Every row gives an entry, whether marked or not; one without a local file gives an empty
        // entry.
        for (const SyncRow &row : rows())
            files.push_back(row.local.value_or(ListedFile()));
        if (printing::Printer().runSetupDialog(this))
            previewProcedureList(this, files);
    }

    MasterComparison m_comparison;
    TableModel *m_model;
    QTableView *m_table;
};

// Nothing when the user gave up waiting.
std::optional<Result<MasterComparison>> compareWithMaster(QWidget *parent)
{
    const QString local = systemSettings().ProcPath, master = gridSettings().ProcMasterPath;
    const bool withCompanions = gridSettings().AutoSync;
    // Each listing fills one half of the bar: when the master's is half done, it stands at 0.5 +
    // 0.5 / 2 = 0.75. The false returned after a cancellation tells the listing to stop.
    const auto half = [](Progress &progress, double before) {
        return [&progress, before](double done) {
            progress.done = before + done / 2;
            return !progress.cancelled;
        };
    };
    const auto ours = runLongWork(parent, "Connecting to local directory...", [&](Progress &progress) {
        return listProcedures(local, half(progress, 0));
    });
    if (!ours)
        return {};
    // Two layers tell two things apart: an empty optional means given up, an error inside means
    // that the master couldn't be listed. The companions are compared only if they will be
    // synchronized as well.
    return runLongWork(parent, "Connecting to master directory...", [&](Progress &progress) {
        return listMasterProcedures(master, half(progress, 0.5)).map([&](const TProcData &theirs) {
            return MasterComparison{{local, master, MarkUpdates(*ours, theirs)},
                                    withCompanions ? compareCompanions(local, master)
                                                   : std::vector<FolderPair>()};
        });
    });
}

std::optional<QString> choose(QWidget *parent, MasterComparison comparison, Sides sides)
{
    // Cancel gives nothing, and so does accepting a row without a local file.
    TfrmOpenProc dialog(parent, std::move(comparison), sides);
    return runModal(dialog) ? dialog.chosenPath() : std::nullopt;
}

std::optional<QString> chooseLocal(QWidget *parent)
{
    // The rows have no master side, and the folder of the master stays unset.
    FolderPair local{.local = systemSettings().ProcPath};
    for (ListedFile &file : listLocalProcedures())
        local.rows.push_back({.local = std::move(file)});
    return choose(parent, {std::move(local)}, Sides::LocalNames);
}

} // namespace

std::optional<QString> chooseProcedure(QWidget *parent)
{
    if (gridSettings().ProcMasterPath.isEmpty())
        return chooseLocal(parent);
    auto compared = compareWithMaster(parent);
    // Only a failure is worth a warning; who has given up waiting gets the local list without a
    // word.
    if (compared && !*compared)
        warn(compared->error() + " The local procedures are listed as they are.");
    if (!compared || !*compared)
        return chooseLocal(parent);

    // Refers into `compared`, which therefore has to outlive every use below.
    MasterComparison &comparison = **compared;
    if (!gridSettings().AutoSync)
        return choose(parent, std::move(comparison), Sides::Both);
    // A No ends the whole choice: nothing is synchronized and no list opens.
    if (!mayRemove(comparison.procedures.removals(), comparison.companionRemovals(),
                   " and use manual sync in settings"))
        return {};
    synchronize(parent, [&] { return comparison.synchronizeAll(); });
    // A procedure removed here that the master doesn't have either leaves a row with both sides
    // empty.
    std::erase_if(comparison.procedures.rows, [](const SyncRow &row) { return !row.local && !row.master; });
    // Asked after the synchronizing: if one copy out of forty failed, its row is still marked, and
    // the dialog shows both sides with the buttons to try again. Without any rows this is true.
    const bool isComplete = std::ranges::all_of(
        comparison.procedures.rows, [](const SyncRow &row) { return row.mark == SyncMark::None; });
    return choose(parent, std::move(comparison), isComplete ? Sides::Local : Sides::Both);
}

} // namespace editor
