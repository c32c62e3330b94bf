/*
 * Edits a regime, an ordered list of procedure files, and reads and writes it as a file in the
 * regimes folder. The list lives in m_procedures, the table reads it through the callbacks of
 * m_model, and each edit ends in changed(), which marks the list as modified and gives the table
 * one row more than there are procedures. File names come from TFileForm, descriptions from the
 * procedure files themselves. Actions that would discard the list ask mayLose() first, and
 * loading, clearing and saving reset Modified as their last step.
 */
#include "editors/regime/windows/mainform.h"

#include "formats/filenames.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/logout.h"

#include <QCloseEvent>

namespace regime {
namespace {

using platform::Button;
using platform::Severity;
using Use = TFileForm::Use;

QPushButton *command(const char *name, const char *caption, const char *hint, std::function<void()> run)
{
    QPushButton *made = widgets::button(name, caption, std::move(run));
    made->setToolTip(hint);
    return made;
}

} // namespace

Tb::Tb(Folders folders)
    : Dialog("RegimeForm", "Regime editor"),
      m_folders(std::move(folders)),
      NameEdit(widgets::readOnlyField("NameEdit"))
{
    setWindowFlags(Qt::Window);
    add(widgets::row({
        command("NewBtn", "New regime", "Creates a new empty regime", [this] { clear(); }),
        command("OpenBtn", "Open regime", "Opens an existing regime", [this] { open(); }),
        command("SaveBtn", "Save regime", "Saves the loaded regime", [this] { save(); }),
        command("DeleteBtn", "Delete regime", "", [this] { deleteFile(); }),
        widgets::stretch,
    }));
    auto *form = new widgets::Form;
    form->add("Regime file name:", NameEdit);
    add(form);

    // Behind the procedures comes an empty row, the place for the next.
    const auto cellOf = [this](QString FileEntry::*part) {
        // `part` is captured by value because the returned callback outlives this call. Through
        // `this` it reads the list as it is when the table asks.
        return [this, part](int row) {
            return widgets::Cell(size_t(row) < m_procedures.size() ? m_procedures[size_t(row)].*part
                                                                   : QString());
        };
    };
    m_model = new widgets::TableModel({
        {.title = "#",
         .cell =
             [this](int row) {
                 return widgets::Cell(size_t(row) < m_procedures.size() ? QString::number(row + 1)
                                                                        : QString());
             },
         .widest = "000"},
        {.title = "Procedure", .cell = cellOf(&FileEntry::name), .widest = QString(25, u'0')},
        {.title = "Description", .cell = cellOf(&FileEntry::description), .widest = QString(50, u'0')},
    });
    m_model->refresh(1);
    RegimeGrid = add(widgets::tableView("RegimeGrid", m_model), 1);
    RegimeGrid->setSelectionBehavior(QAbstractItemView::SelectRows);
    widgets::showAllColumns(*RegimeGrid, 14);
    // Only the empty row reacts; its index equals the number of procedures.
    connect(RegimeGrid, &QTableView::doubleClicked, this, [this](const QModelIndex &cell) {
        if (size_t(cell.row()) == m_procedures.size())
            insertProcedure();
    });
    select(0);

    add(widgets::row({
        command("InsertBtn", "Insert procedure", "Inserts a procedure above the highlighted",
                [this] { insertProcedure(); }),
        command("RemoveBtn", "Remove procedure", "Removes the highlighted procedure",
                [this] { removeProcedure(); }),
        command("MoveUpBtn", "Move up", "Moves the highlighted procdure one step up",
                [this] { moveProcedure(-1); }),
        command("MoveDownBtn", "Move down", "Moves the highlighted procdure one step down",
                [this] { moveProcedure(1); }),
        widgets::stretch,
    }));
    addButton("CloseBtn", "&Close", [this] { close(); });
    widgets::closeBeforeLogout(*this, [this] { return Modified; });
}

void Tb::clear()
{
    if (!mayLose("clear"))
        return;
    NameEdit->clear();
    m_procedures.clear();
    // This sets Modified, so the flag has to be reset after it and not before. The same holds in
    // open().
    changed();
    Modified = false;
}

void Tb::open()
{
    if (!mayLose("open another regime"))
        return;
    const auto chosen = TFileForm(Use::OpenRegime, regimes(), {}, this).choose();
    if (!chosen)
        return;
    const QString path = m_folders.regimes + u'\\' + chosen->name;
    // Made before reading, but kept in m_opened only once the file could be read. A failed read
    // therefore returns with the former list, name and opened file untouched.
    const widgets::OpenedFile opened(path);
    const Result<QStringList> names = readRegime(path);
    if (!names)
        return platform::warn(names.error());
    m_opened = opened;
    NameEdit->setText(chosen->name);
    m_procedures.clear();
    // The regime file gives names alone, so the descriptions are looked up again in the procedures
    // folder.
    for (const QString &name : *names)
        m_procedures.push_back(procedureOf(name));
    changed();
    select(0);
    Modified = false;
}

void Tb::save()
{
    const auto chosen = TFileForm(Use::SaveRegime, regimes(), NameEdit->text(), this).choose();
    if (!chosen)
        return;
    const Result<QString> name = regimeFileName(chosen->name);
    if (!name)
        return platform::warn(name.error());
    const QString path = m_folders.regimes + u'\\' + *name;
    // A file that m_opened reports as changed skips the plain overwrite question, and mayReplace()
    // alone decides about it. In the other cases mayReplace() is asked as well, after the question
    // if there was one.
    const bool isSimplyThere = platform::fileExists(path) && !m_opened.isChanged(path);
    if ((isSimplyThere
         && !platform::confirmCarefully(*name + " already exists. Do you want to overwrite it??",
                                        platform::Severity::Question))
        || !m_opened.mayReplace(path))
        return;
    QStringList names;
    for (const FileEntry &procedure : m_procedures)
        names << procedure.name;
    // On failure the name, m_opened and Modified keep their values, so unsaved modifications are
    // still asked about later.
    if (const Result<void> written = writeRegime(path, names); !written)
        return platform::warn(written.error());
    m_opened = widgets::OpenedFile(path);
    NameEdit->setText(*name);
    Modified = false;
}

void Tb::deleteFile()
{
    const auto chosen = TFileForm(Use::DeleteRegime, regimes(), {}, this).choose();
    if (!chosen
        || !platform::confirmCarefully("Are you sure you want to delete the file: " + chosen->name + "?",
                                       platform::Severity::Question))
        return;
    // Only the file goes: the list in the window, its name and Modified stay, even if the list was
    // loaded from this file.
    if (const Result<void> gone = platform::removeFile(m_folders.regimes + u'\\' + chosen->name); !gone)
        platform::warn(gone.error());
}

void Tb::insertProcedure()
{
    const auto chosen = TFileForm(Use::InsertProcedure, procedures(), {}, this).choose();
    if (!chosen)
        return;
    const int row = currentRow();
    // The new procedure takes the highlighted row and pushes the old one down. Selecting row + 1
    // keeps the same procedure highlighted, so insertions in turn keep their order: with A and B,
    // and B highlighted, inserting X and then Y gives A, X, Y, B. The refresh in changed() comes
    // before the selection because the row to select may not exist until then.
    m_procedures.insert(m_procedures.begin() + row, *chosen);
    changed();
    select(row + 1);
}

void Tb::removeProcedure()
{
    const int row = currentRow();
    if (size_t(row) == m_procedures.size())
        return;
    m_procedures.erase(m_procedures.begin() + row);
    changed();
}

void Tb::moveProcedure(int by)
{
    // For -1, size_t(by) is the largest value and the addition wraps: row 1 gives 0, and row 0
    // gives a huge number that the check below refuses. The check also refuses the empty row, both
    // as the one to move and as the target.
    const size_t row = size_t(currentRow()), other = row + size_t(by);
    if (row >= m_procedures.size() || other >= m_procedures.size()) // also above the first
        return;
    std::swap(m_procedures[row], m_procedures[other]);
    changed();
    select(int(other));
}

bool Tb::mayLose(const QString &whenDoing) const
{
    return !Modified
           || platform::confirmCarefully("Not saved. Are you sure you want to " + whenDoing
                                             + " and loose your modifications?",
                                         platform::Severity::Question);
}

void Tb::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mayLose("close"));
}

std::vector<FileEntry> Tb::regimes() const
{
    std::vector<FileEntry> found;
    for (const QString &name : platform::findFiles(m_folders.regimes, u'*' + formats::regimeExtension))
        found.push_back({name, {}});
    return found;
}

std::vector<FileEntry> Tb::procedures() const
{
    std::vector<FileEntry> found;
    for (const QString &name : platform::findFiles(m_folders.procedures, u'*' + formats::procedureExtension))
        found.push_back(procedureOf(name));
    return found;
}

FileEntry Tb::procedureOf(const QString &name) const
{
    return {name, formats::ReadProcDescFast(m_folders.procedures + u'\\' + name)};
}

void Tb::changed()
{
    Modified = true;
    m_model->refresh(int(m_procedures.size()) + 1);
}

int Tb::currentRow() const
{
    const int row = RegimeGrid->currentIndex().row();
    // Without a current row the empty last row counts, so an insertion appends, while removing and
    // moving do nothing.
    return row < 0 ? int(m_procedures.size()) : row;
}

void Tb::select(int row)
{
    RegimeGrid->setCurrentIndex(m_model->index(row, 1));
}

} // namespace regime
