/*
 * Carries out the commands that change what the grid shows and those that look for something in
 * it. Changed filters, options, scope traces and sizes take effect through a reload. The searches
 * first get a grid, run their work off the window's thread and jump to the row they find. Find and
 * its repetition share m_search and FoundValueRow, the row of the last hit.
 */
#include "viewer/windows/main/mainwindow.h"

#include "datawindows/massform.h"
#include "datawindows/pickerdialog.h"
#include "datawindows/procform.h"
#include "formats/datafile/headerdata.h"
#include "viewer/windows/boxes.h"
#include "viewer/windows/dialogs/filterform.h"
#include "viewer/windows/dialogs/findform.h"
#include "viewer/windows/dialogs/optionsform.h"
#include "viewer/windows/dialogs/scopetraceform.h"
#include "viewer/windows/grid/recordgrid.h"
#include "widgets/windows/longwork.h"

#include <QLabel>

namespace viewer {

using namespace widgets;

namespace {

constexpr char nothingFound[] = "No Results Found";

// Runs off the window's thread, and selects the row that it finds.
template<typename Work>
std::optional<qsizetype> search(RecordGrid &grid, const QString &otherwise, Work work)
{
    // The result has two layers: an empty outer one means that the work gave no result, and is
    // passed over in silence; an empty inner one means that nothing was found, and is told. The
    // return value no longer tells them apart.
    const auto found = runLongWork(grid.window(), "Searching . . .", [&](Progress &) { return work(); });
    if (found && *found)
        grid.jumpTo(**found);
    else if (found)
        inform(otherwise);
    return found.value_or(std::nullopt);
}

} // namespace

void TDataScope2Form::mnuFilterClick()
{
    const Ending ending = m_filterForm->ask(m_settings.Filters);
    // Only Ok saves the settings, but every ending except Cancel reloads, from the first row on.
    if (ending == Ending::Ok) {
        m_filterPanel->setText(m_settings.Filters.statusText());
        saveSettings();
    }
    if (ending != Ending::Cancel)
        reload({.keepsPlace = false});
}

void TDataScope2Form::mnuFindClick()
{
    if (!LocateDataFile())
        return;
    const std::optional<Search> asked = m_findForm->ask();
    mnuFindAgain->setEnabled(asked.has_value());
    if (!asked)
        return;
    m_search = *asked;
    // Makes findNext begin at row 0.
    FoundValueRow = -1;
    findNext();
}

void TDataScope2Form::findNext()
{
    const GridPtr grid = catchUp({.tellsFindings = false});
    if (!grid)
        return;
    // Read after catchUp, which sets FoundValueRow back to -1 when the file turns out to hold
    // another test.
    const qsizetype from = FoundValueRow + 1;
    // After a hit in row 7 the search goes on from 8. If it finds nothing, 7 is put back, so that
    // the next try starts at 8 again and sees records added since.
    FoundValueRow =
        search(*m_grid, nothingFound, [&] { return findRecord(grid, m_search, from); }).value_or(from - 1);
}

void TDataScope2Form::goToChange(int index, const QString &nameInOptions, Direction direction)
{
    // A load under way is started again with the same request and waited for; otherwise the grid
    // on the screen will do. Null with a load still running means that the user gave up waiting,
    // so nothing is told.
    const GridPtr grid = isLoading() ? catchUp(m_load) : m_grid->grid();
    if (!grid && isLoading())
        return;
    const int column = grid ? columnOf(grid->columns, index) : -1;
    // Without a grid, or with a column that it lacks, there is nothing to compare.
    if (column < 0)
        return inform("Please select " + nameInOptions + " in Options first.");
    const qsizetype from = m_grid->selectedRow().value_or(0);
    search(*m_grid, nothingFound, [&] { return findChange(grid, column, from, direction); });
}

void TDataScope2Form::goToMissingBlock(Direction direction)
{
    const GridPtr grid = isLoading() ? catchUp(m_load) : m_grid->grid();
    if (!grid && isLoading())
        return;
    const qsizetype from = m_grid->selectedRow().value_or(0);
    // Without a grid the work finds nothing, so the user gets the same message as for a grid
    // without such a block.
    search(*m_grid,
           direction == Next ? "No Next block of Missing Record(s) Found"
                             : "No Prior Block of Missing Record(s) Found",
           [&] { return grid ? findMissingBlock(*grid, from, direction) : std::nullopt; });
}

void TDataScope2Form::mnuOptionsClick()
{
    TNewOptionsForm form(m_settings, m_header ? m_header->FileType : 0, m_system.VDFolder + "\\Options",
                         this);
    const Ending ending = form.ask();
    if (ending == Ending::Ok)
        saveSettings();
    if (ending == Ending::Cancel)
        return;
    // A dragged width outranks the column's own in fitColumns, and would hide a width chosen in
    // the options.
    m_grid->forgetDraggedWidths();
    reload({});
}

void TDataScope2Form::mnuSTOptionsClick()
{
    // Lets tellFindings give its AMLP notice once more for the new choice.
    STAmlpRmd = false;
    m_scopeTraces = m_scopeTraceForm->ask();
    reload({});
}

void TDataScope2Form::mnuEditMassAreaVolume1Click()
{
    datawindows::TEditMassForm form(m_size, m_header ? sizeOf(*m_header) : CellSize(), this);
    runModal(form);
    reload({});
}

void TDataScope2Form::pickProcedure(const QString &path)
{
    formats::TReadDataFile reader(path);
    // The picker gets the reader only if the file is sound; otherwise the user has been told why
    // not.
    if (orComplain(healthOf(reader, path)))
        datawindows::pickProcedure(reader, SelStep, m_system.ProcFolder, this);
}

void TDataScope2Form::showProcedureOfRow()
{
    if (!LocateDataFile())
        return;
    formats::TReadDataFile reader(FileName);
    if (!orComplain(healthOf(reader, FileName)))
        return;
    const GridPtr grid = m_grid->grid();
    // Stays 0 when no row is selected or the selected one is a marker, which has no step of its
    // own to show.
    SelStep = 0;
    if (const std::optional<qsizetype> row = m_grid->selectedRow(); row && !grid->rows[*row].isMarker()) {
        SelStep = grid->recordAt(*row).StepNum;
        const int section = grid->store.sectionOf(grid->rows[*row].record).HeaderIndex;
        // The reader has to stand at the section of the selected record before the form is built
        // on it.
        runInBackground(this, "Reading File, Please Wait . . .",
                        [&](Progress &) { goToSection(reader, section); });
    }
    datawindows::TProcForm form(reader, SelStep, m_system.ProcFolder, this);
    runModal(form);
}

} // namespace viewer
