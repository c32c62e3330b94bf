/*
 * Lists surveyed files in a sortable grid and signals which one the user wants to open or see the
 * procedure of. The rows live in m_lines, and the model's cell functions read them on demand, so
 * whatever changes m_lines has to refresh the model afterwards. Files are read through
 * runInBackground and appended once that returns. Row actions go through selected(), which finds
 * the line by the follower's row.
 */
#include "viewer/windows/dialogs/searchfilesform.h"

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "viewer/windows/boxes.h"
#include "viewer/windows/grid/rowfollower.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/longwork.h"

#include <QHeaderView>
#include <QLayout>
#include <QMenuBar>

namespace viewer {

using namespace widgets;

TSearchFilesForm::TSearchFilesForm(FileRequest request, QWidget *parent)
    : Dialog("SearchFilesForm", "Search Files", parent), m_request(std::move(request))
{
    constexpr QSize firstSize(1047, 563);
    makeGrid();
    makeMenus();
    resize(firstSize);
}

void TSearchFilesForm::makeGrid()
{
    std::vector<Column> columns;
    for (int column = 0; column < survey::ColumnCount; ++column) {
        // Each column looks up m_lines by row at the time of asking, so sorted or added lines need
        // no copying into the model.
        columns.push_back({.title = survey::headingOf(column),
                           .cell = [this, column](int row) { return Cell(m_lines[row].cells[column]); }});
    }
    m_model = new TableModel(std::move(columns));
    m_grid = add(tableView("Grid", m_model), 1);
    m_follower = new RowFollower(m_grid);
    QHeaderView *headings = m_grid->horizontalHeader();
    headings->disconnect(SIGNAL(sectionPressed(int)), m_grid); // which would select the column
    connect(headings, &QHeaderView::sectionClicked, this, &TSearchFilesForm::sortBy);
    connect(m_grid, &QTableView::doubleClicked, this, [this] {
        if (checkValid())
            Q_EMIT fileChosen(selected().cells[survey::FilePath]);
    });
}

void TSearchFilesForm::makeMenus()
{
    auto *bar = new QMenuBar;
    layout()->setMenuBar(bar);
    bar->addMenu("File")->addActions({action(this, {"Add1", "Add"}, [this] { Add1Click(); }),
                                      action(this, {"Exit1", "Exit"}, [this] { accept(); })});

    QAction *procedure = action(this, {"Showtestprocedure1", "Show test procedure"},
                                [this] { Q_EMIT procedureAsked(selected().cells[survey::FilePath]); });
    m_grid->addActions({procedure, action(this, {"Openfilelocation1", "Open file location"},
                                          [this] { Openfilelocation1Click(); })});
    m_grid->setContextMenuPolicy(Qt::ActionsContextMenu);
    // A new current row is not the only cause: the row's contents can change beneath it. Both
    // signals therefore re-evaluate whether the procedure can be shown.
    const auto follow = [this, procedure] { procedure->setEnabled(selected().isValid()); };
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentRowChanged, this, follow);
    connect(m_model, &TableModel::dataChanged, this, follow);
}

bool TSearchFilesForm::Add1Click()
{
    // Before the form is visible, its parent has to own the file dialog and the progress display.
    QWidget *owner = isVisible() ? this : parentWidget();
    const QStringList paths = chooseFilesToOpen(owner, m_request);
    std::vector<survey::Line> added;
    runInBackground(owner, "Loading files...", [&](Progress &progress) {
        for (const QString &path : paths) {
            // The callback tells the reader whether to go on. After a cancel the line in hand is
            // dropped, but files finished earlier are kept and added below.
            survey::Line line = survey::AddFileToGrid(path, [&] { return !progress.cancelled; });
            if (progress.cancelled)
                return;
            added.push_back(std::move(line));
            progress.done = double(added.size()) / double(paths.size());
        }
    });
    // Lines were gathered apart from m_lines, so the grid's source stays unchanged during loading.
    // Numbering comes after the insertion to cover old and new rows alike.
    m_lines.insert(m_lines.end(), added.begin(), added.end());
    survey::RenumberRows(m_lines);
    m_model->refresh(int(m_lines.size()));
    m_grid->resizeColumnsToContents();
    // An existing selection stays; only a grid without one jumps to the first row.
    if (m_follower->selectedRow() < 0 && !m_lines.empty())
        m_follower->jumpTo(0);
    return !added.empty();
}

void TSearchFilesForm::sortBy(int column)
{
    // The direction flips on each click, whichever column is hit: the first click ascends, and a
    // click on another column next descends.
    survey::SortGridByColumn(m_lines, column, LoHigh = !LoHigh);
    m_model->refresh(int(m_lines.size()));
    m_follower->jumpTo(0);
}

// Needs at least one line. Without a selected row the follower's negative number becomes 0, the
// first line. The reference holds only until m_lines is changed.
const survey::Line &TSearchFilesForm::selected() const
{
    return m_lines[std::max(m_follower->selectedRow(), 0)];
}

bool TSearchFilesForm::checkValid() const
{
    if (!selected().isValid())
        tell("Invalid file, please select another file.");
    return selected().isValid();
}

void TSearchFilesForm::Openfilelocation1Click()
{
    const QString folder = platform::folderOf(selected().cells[survey::FilePath]);
    if (platform::folderExists(folder))
        orComplain(platform::showInFileManager(folder));
    else
        tell("Path does not exist, please check.");
}

} // namespace viewer
