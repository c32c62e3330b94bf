/*
 * Adds data files to a child window and runs the menu commands that work on them. Chosen files,
 * and the selection kept in the shell, go through addEach to the AddFile of the derived class,
 * while files named in a chart are first searched for by addFileOfSection. Commands for a single
 * file let the user pick an index, have locateFile turn it into a current path, and then open
 * that. Failures travel as Result values and are shown by the command that the user started.
 */
#include "datamgmt/core/files/datafilesearch.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/childwindow.h"
#include "datamgmt/frame/sortorderform.h"
#include "datastore/locate.h"
#include "datawindows/pickerdialog.h"
#include "datawindows/procform.h"
#include "formats/datafile/readdatafile.h"
#include "platform/files/paths.h"
#include "platform/processes/programs.h"
#include "widgets/windows/filedialogs.h"

namespace datamgmt {

void ChildWindow::AddFiles()
{
    const QStringList chosen = widgets::chooseFilesToOpen(
        this, {.title = "Select data file(s)", .start = m_shell.GeneralSettings.DataPath});
    if (chosen.isEmpty())
        return;
    // addEach leaves the unsaved mark alone, so it is set here, once it is clear that something
    // was chosen.
    setUnsaved();
    m_shell.offerDataPath(chosen.first());
    addEach(chosen);
}

void ChildWindow::addEach(const QStringList &paths)
{
    QStringList problems;
    for (const QString &path : paths) {
        // One failure doesn't end the loop: of three files with a bad second one, the first and
        // third are still added.
        if (const Result<void> added = AddFile(path); !added)
            problems << added.error();
    }
    if (!problems.isEmpty())
        tell(listedLines(problems), platform::Severity::Error);
}

Result<void> ChildWindow::checkOpened(formats::TReadDataFile &reader, const QString &path)
{
    // The trim removes the line break that would be left at the end when the reader has no note.
    if (reader.Status() != formats::TReadDataFile::Open)
        return failure(QString("Failed to open %1\n%2").arg(path, reader.StatusNote()).trimmed());
    constexpr int invalidChannelRatio = 24;
    if (reader.GetNoBugs() == invalidChannelRatio)
        tell("Recovery Mode. Data file is corrupted due to invalid channel ratio.");
    return {};
}

bool ChildWindow::addFileOfSection(const SavedFile &saved, OpeningReport &report)
{
    const QString name = platform::fileNameOf(saved.path);
    const std::optional<FoundDataFile> found = findDataFile(saved.path, m_shell.GeneralSettings);
    // The empty failure is a placeholder that nobody sees, since a file not found is reported by
    // name before the error is looked at.
    const Result<void> added = found ? AddFile(found->path) : failure({});
    if (!found)
        report.missingFiles << name;
    else if (!added)
        report.unreadableFiles << added.error();
    else if (saved.start && *saved.start != startOfLastFile())
        report.otherTests << name;
    else if (found->hasMoved)
        report.movedFiles << name;
    else if (found->isElsewhere && !saved.start && !saved.isForTemplate)
        report.doubtfulTests << name;
    // A file reported as moved, doubtful or another test is still in the window, so this is true
    // for it.
    return added.has_value();
}

Result<QString> ChildWindow::locateTest(const QString &path, platform::DateTime StartDateTime)
{
    return datastore::LocateTest(path, StartDateTime == 0 ? std::nullopt : std::optional(StartDateTime));
}

void ChildWindow::Selectfiles1Click()
{
    // The list lives in the shell, so files selected in one window can be added in another. It
    // replaces the former selection.
    m_shell.SelectFiles = fileNames();
}

void ChildWindow::Addselection1Click()
{
    setUnsaved();
    addEach(m_shell.SelectFiles);
}

void ChildWindow::addFileItems(QMenu *menu, const FileItems &own)
{
    addItem(menu, "Sortfiles1", "Sort &files", [this] { Sortfiles1Click(); });
    // A kind's items are added during this call, which is what puts them in between. An empty
    // function has to be skipped, since calling it would throw.
    if (own.afterSorting)
        own.afterSorting(menu);
    addItem(menu, "DataScopefromFile1", "&Data Scope from File", [this] { DataScopefromFile1Click(); });
    if (own.afterDataScope)
        own.afterDataScope(menu);
    addItem(menu, "ShowTestProcedure1", "Show Test &Procedure", [this] { ShowTestProcedure1Click(); });
}

std::optional<int> ChildWindow::pickFile(const QString &caption)
{
    QStringList names = fileNames();
    // Without folders two files may look the same in the list, which is why the result is an index
    // and not a name. The index counts in the order of fileNames(), and locateFile() has to use
    // the same order.
    for (QString &name : names)
        name = platform::fileNameOf(name);
    if (names.isEmpty())
        return std::nullopt;
    const std::optional<int> picked = datawindows::TDataFilePickerDlg(names, caption, this).pick(0);
    return picked && *picked >= 0 ? picked : std::nullopt;
}

void ChildWindow::Sortfiles1Click()
{
    if (fileNames().isEmpty())
        return;
    if (const std::optional<FileOrder> order = askFileOrder(this))
        sortFiles(*order);
}

void ChildWindow::DataScopefromFile1Click()
{
    const std::optional<int> file = pickFile("Select a data file");
    if (!file)
        return;
    // orComplain shows the failure and stops here, so the path is read only when there is one.
    if (const Result<QString> path = locateFile(*file); orComplain(path))
        orComplain(platform::startProgram("DataScope2", {*path}));
}

void ChildWindow::ShowTestProcedure1Click()
{
    const std::optional<int> file = pickFile("Select a test procedure");
    if (!file)
        return;
    if (const Result<QString> path = locateFile(*file); orComplain(path))
        showProcedures(*path);
}

void ChildWindow::showProcedures(const QString &path)
{
    formats::TReadDataFile reader(path);
    // The file is opened anew, as the window's own reader isn't reachable from here, and it may
    // have become unreadable since it was added.
    if (reader.Status() != formats::TReadDataFile::Open)
        return tell(QString("Failed to open %1\n%2").arg(path, reader.StatusNote()).trimmed());
    datawindows::pickProcedure(reader, 0, m_shell.GeneralSettings.ProcFolder, this);
}

} // namespace datamgmt
