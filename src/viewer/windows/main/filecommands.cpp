/*
 * Handles the commands for whole files: opening, stepping through the folder, searching, saving as
 * text, printing and refreshing by timer. Long work runs apart from the window and reports its
 * progress, through which it can be cancelled. Saving and printing first locate the file, then ask
 * for a range, and only then catch up with the file, so that the output has the records written
 * while the user was answering. All refreshes go through reload, and opened files through
 * showFile.
 */
#include "viewer/windows/main/mainwindow.h"

#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "printing/printer/printer.h"
#include "viewer/core/files/textfile.h"
#include "viewer/core/store.h"
#include "viewer/windows/boxes.h"
#include "viewer/windows/dialogs/printrangeform.h"
#include "viewer/windows/dialogs/searchfilesform.h"
#include "viewer/windows/grid/recordgrid.h"
#include "viewer/windows/printing/recordreport.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/longwork.h"

#include <QApplication>

namespace viewer {

using namespace platform;
using namespace widgets;

namespace {

// The timer counts milliseconds in an int: 24 days are 2,073,600,000 ms and fit below
// 2,147,483,647, while 25 days would not.
constexpr int leastInterval = 5, usualInterval = 10,
              longestInterval = 24 * 86'400; // s; the last is a timer's limit

FileRequest dataFileRequest(const TSystemSettings &system)
{
    const QString folder = system.OpenDialogFolder();
    // Without a folder in the settings, the dialog starts beside the file named as the program's
    // first argument, if there is one.
    return {.start = folder.isEmpty() ? folderOf(QApplication::arguments().value(1)) : folder};
}

// The function holds a reference, so the progress must outlive it. It returns false once the user
// has cancelled, which tells the work to stop.
std::function<bool(double)> reporterTo(Progress &progress)
{
    return [&progress](double done) {
        progress.done = done;
        return !progress.cancelled;
    };
}

// 0 switches the auto refresh off.
int askInterval(int present)
{
    const std::optional<QString> text =
        askText("Auto Refresh Chart", "Enter the time interval in seconds (minimum 5s):",
                QString::number(present < 1 ? usualInterval : present));
    if (!text)
        return 0;
    const std::optional<qint32> seconds = parseInt(*text);
    // An empty optional compares as less than any number, so text that is no number fails here
    // too. "5" is returned, "4" is told to be too small and "abc" to be invalid.
    if (seconds >= leastInterval)
        return *seconds;
    tell(seconds ? "5 is the smallest legal number." : *text + " is not a valid number.");
    return 0;
}

} // namespace

void TDataScope2Form::Open1Click()
{
    const std::optional<QString> path = chooseFileToOpen(this, dataFileRequest(m_system));
    if (!path)
        return;
    if (IsTrevikFile(*path))
        return OpenFile(*path);
    // A procedure gets its own message, since it is easily mistaken for a data file.
    tell(IsTvkProc(*path) ? "This is a Trevik test procedure, please use a Trevik data file."
                          : "This is not a Trevik data file.");
}

void TDataScope2Form::stepThroughFolder(Direction direction)
{
    const int order =
        m_settings
            .FolderSortBy[m_system.isActiveFolder(folderOf(FileName)) ? ActiveDirectory : OtherDirectories];
    // The work fills a copy and has its own copy of the name, so that it doesn't touch the
    // window's members while it runs.
    FolderFileList sorted = m_folder;
    const auto neighbour =
        runLongWork(this, "Reading File, Please Wait . . .", [&, from = FileName](Progress &progress) {
            sorted.LoadFilesInDir(from);
            sorted.SortFolderFiles(order, reporterTo(progress));
            return sorted.neighbourOf(from, direction);
        });
    m_folder = sorted;
    // False leaves the columns as the user has them; they are adapted to the file type only in
    // OpenFile.
    if (neighbour)
        showFile(*neighbour, false);
}

void TDataScope2Form::AutoRefresh1Click()
{
    // The click has already toggled the check mark. It is set back to the timer's state, so that
    // it is right during the question and after Cancel.
    AutoRefresh1->setChecked(AutoTimer.isActive());
    const Button answer = ask({.text = "Would you like to setup Auto Refresh with time intervals in seconds? "
                                       "(Click No to not use Auto Refresh.)",
                               .severity = Severity::Question,
                               .buttons = {Button::Yes, Button::No, Button::Cancel}});
    if (answer == Button::Cancel)
        return;
    AutoTimer.stop();
    // An interval of 0, from a cancelled or invalid entry, leaves the timer stopped. A longer one
    // than the limit is cut for the timer only, and is offered again as typed.
    if (answer == Button::Yes && (AutoRefInt = askInterval(AutoRefInt)) > 0)
        AutoTimer.start(std::chrono::seconds(std::min(AutoRefInt, longestInterval)));
    AutoRefresh1->setChecked(AutoTimer.isActive());
}

void TDataScope2Form::AutoTimerTimer()
{
    // A refresh would disturb an open menu or dialog, so this tick is dropped.
    const bool userIsBusy = QApplication::activePopupWidget() || QApplication::activeModalWidget();
    // As an automatic load it tells the same failure only once, not at every tick.
    if (isActiveWindow() && !isMinimized() && !userIsBusy && !isLoading())
        reload({.selectsLastRow = true, .isAutomatic = true});
}

void TDataScope2Form::Searchfiles1Click()
{
    TSearchFilesForm form(dataFileRequest(m_system), this);
    connect(&form, &TSearchFilesForm::fileChosen, this, &TDataScope2Form::OpenFile);
    connect(&form, &TSearchFilesForm::procedureAsked, this, &TDataScope2Form::pickProcedure);
    // The form opens only if this first step succeeds.
    if (form.Add1Click())
        runModal(form);
}

// A filter decides alone.
QString TDataScope2Form::askPrintRange()
{
    return m_settings.Filters.FilterOn ? QString() : m_printRangeForm->ask();
}

void TDataScope2Form::SaveAs1Click()
{
    if (!LocateDataFile())
        return;
    const std::optional<QString> path =
        chooseFileToSave(this, {.start = personalFolder() + '/' + fileNameOf(FileName) + ".txt",
                                .filters = {"Text File (*.txt)"},
                                .defaultSuffix = "txt"});
    // Checked before the range is asked, so that an unsuitable place is refused at once.
    if (!path || !orComplain(checkTextFilePlace(*path, FileName)))
        return;
    const QString asked = askPrintRange();
    const RecordRange range(asked);
    const GridPtr grid = catchUp({});
    if (!grid || !orComplain(checkTextFilePlace(*path, FileName))) // the file may have moved meanwhile
        return;
    Result<void> saved;
    bool cancelled = false;
    // The header texts are made here, as the lambda is created, so that the work needn't read the
    // window's header while it runs.
    runInBackground(this, "Saving " + fileNameOf(*path), [&, header = headerTexts()](Progress &progress) {
        saved = saveTextFile(*path, header, grid, range, reporterTo(progress));
        cancelled = progress.cancelled;
    });
    // With a filter on, no range was asked and the filter is named instead. A range that covers
    // all the records gets the plain message.
    const QString part = m_settings.Filters.FilterOn ? "that pass the filter" : range.isAll() ? "" : asked;
    if (saved)
        inform(part.isEmpty() ? "File saved." : "File saved. It holds only the records " + part + '.');
    else if (!cancelled)
        tell("An error occured saving the file\n" + saved.error(), Severity::Error);
}

// The dialog starts from the records' landscape, so that choosing a printer doesn't turn their pages.
void TDataScope2Form::SetupPrinter1Click()
{
    using namespace printing;
    const TPrinterOrientation before = Printer().settings().value_or(PrinterSettings()).orientation;
    // Once the user has confirmed the dialog, the orientation chosen there is kept as the start
    // for the next time.
    if (!m_printerWasSetUp)
        Printer().SetOrientation(poLandscape);
    if (Printer().runSetupDialog(this))
        m_printerWasSetUp = true;
    else
        Printer().SetOrientation(before);
}

void TDataScope2Form::print(bool preview)
{
    if (!LocateDataFile())
        return;
    const RecordRange range(askPrintRange());
    // Null when the load failed or the user stopped waiting; nothing is printed then.
    if (const GridPtr grid = catchUp({}))
        PrintData({grid, range, fileNameOf(FileName), preview, m_printerWasSetUp}, this);
}

} // namespace viewer
