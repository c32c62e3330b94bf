/*
 * Runs the main window around a QMdiArea whose frames each hold one TChild with its Procedure. A
 * path from an argument, an open dialog or the recent files goes to OpenProcFile, which loads it
 * and hands the procedure to NewChild. SaveProcedure writes it back, and the procedure's
 * ChangesMade then decides in mayClose whether the window may go. The windows share m_copied and
 * the status panels, which show the active child's texts. The constructor has to make the menus
 * before it makes the tool bar or refreshes the actions.
 */
#include "procedure_editor/windows/mainform.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "printing/printer/printer.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/procedurefile.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/files/saving.h"
#include "procedure_editor/windows/child.h"
#include "procedure_editor/windows/grid/proceduregrid.h"
#include "procedure_editor/windows/lists/deletedialog.h"
#include "procedure_editor/windows/lists/opendialog.h"
#include "procedure_editor/windows/print/printouts.h"
#include "procedure_editor/windows/settings/settingsdialog.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/firstsize.h"
#include "widgets/windows/logout.h"

#include <QFileInfo>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QStatusBar>

using platform::Button;

namespace editor {
namespace {

// Proposes the save folder with the bare name: for "C:\Proc\Etch.000" and the folder "D:\Save" the
// dialog starts at "D:\Save\Etch". A procedure without a name gives the folder alone. The request
// keeps only the pointer filterIndex, so the caller's variable must outlive the dialog.
widgets::FileRequest saveRequest(const QString &FileName, int *filterIndex)
{
    const QString name = withoutExtension(platform::fileNameOf(FileName));
    return {.title = "Save As",
            .start = gridSettings().SaveProcPath + (name.isEmpty() ? QString() : u'\\' + name),
            .filters = saveFilters(),
            .filterIndex = filterIndex,
            .confirmOverwrite = false};
}

std::optional<QString> chooseWithFileDialog(QWidget *parent)
{
    // A reference into the settings, so the folder assigned below is where the next dialog starts.
    // A cancelled dialog leaves it as it was.
    QString &folder = gridSettings().OpenProcPath;
    const auto path = widgets::chooseFileToOpen(
        parent, {.title = "Open",
                 .start = folder,
                 .filters = {"Procedure Workbench Files (*.000 *.999)", "All Files (*)"}});
    if (path)
        folder = platform::folderOf(*path);
    return path;
}

} // namespace

TMainForm::TMainForm(platform::ProgramVersion version) : m_version(version), m_area(new QMdiArea)
{
    setObjectName("MainForm");
    setWindowTitle("Procedure Workbench ");
    setCentralWidget(m_area);
    // The position in m_panels is the panel number that TChild::statusChanged sends, so the labels
    // have to be added in this order.
    for (int panel = 0; panel < TChild::PanelCount; ++panel) {
        m_panels << widgets::label(QString("StatusPanel%1").arg(panel));
        m_panels.last()->setMinimumWidth(fontMetrics().horizontalAdvance("Total Report: 00000"));
        statusBar()->addWidget(m_panels.last());
    }
    // The order matters: makeToolBar finds the menus' actions by name, and the two refreshing
    // calls use action pointers that have no value until the menus are made.
    makeFileMenu();
    makeEditMenu();
    makeOtherMenus();
    makeToolBar();
    RefreshRecentFilesMenu();
    ToggleMenuItems();
    // This also comes when the last window has gone. The panels are cleared then, as no child is
    // left to replace its old texts.
    connect(m_area, &QMdiArea::subWindowActivated, this, [this] {
        ToggleMenuItems();
        if (TChild *child = activeChild())
            child->showStatus();
        else
            std::ranges::for_each(m_panels, &QLabel::clear);
    });
    widgets::giveFirstSize(*this, {1240, 800});
    widgets::closeBeforeLogout(*this, [this] { return !changedChildren().isEmpty(); });
}

TMainForm::~TMainForm()
{
    // The area can still report activations while its frames are destroyed, and the handler would
    // then update the menus and panels of a form that is going itself.
    m_area->disconnect(this);
    delete m_area; // its windows use our members
}

void TMainForm::takeArgument(const QString &argument)
{
    // An existing file comes before the word below. The path is made absolute because it enters
    // the recent files, where a relative one would depend on the folder the program was started
    // in.
    if (platform::fileExists(argument))
        OpenProcFile(platform::storedPath(QFileInfo(platform::nativePath(argument)).absoluteFilePath()));
    else if (argument == u"VESK_ENG_MODE" && systemSettings().Special_GUI == u"VESK")
        systemSettings().VESK_ENG_MODE = true;
}

// A file that can't be read returns before NewChild, so it neither gets a window nor enters the
// recent files. The notices come last, when the window they speak of is already there.
void TMainForm::OpenProcFile(const QString &FileName)
{
    Result<OpenedProcedure> opened = openProcedure(FileName);
    if (!opened)
        return complain(opened.error());
    // Read before the procedure is moved into NewChild, after which its fields can't be relied on.
    const bool isOld = opened->procedure.IsWB000Format;
    NewChild(std::move(opened->procedure));
    AddRecentFile(FileName);
    RefreshRecentFilesMenu();
    if (isOld)
        inform(oldFormatNotice);
    // Keeps the message short: of 25 unknown codes it names 20 and adds "and 5 more", while
    // exactly 20 get no extra line.
    if (constexpr qsizetype mostNamed = 20; !opened->unknownCodes.isEmpty()) {
        QStringList named = opened->unknownCodes.mid(0, mostNamed);
        if (const qsizetype more = opened->unknownCodes.size() - mostNamed; more > 0)
            named << QString("and %1 more").arg(more);
        warn("This procedure holds codes that the editor doesn't know. Saving it would lose them.\n\n"
             + named.join(u'\n'));
    }
    if (opened->hasOldPulses)
        inform("Please verify pulse steps in the Pulse Dialog.\n(Click on a Pulse Step to Open Dialog)");
}

TChild *TMainForm::activeChild() const
{
    // Unlike activeSubWindow(), currentSubWindow() still gives the window while another program
    // has the focus. It is null when there is none.
    const QMdiSubWindow *frame = m_area->currentSubWindow();
    return frame ? qobject_cast<TChild *>(frame->widget()) : nullptr;
}

QList<TChild *> TMainForm::childWindows() const
{
    QList<TChild *> all;
    for (const QMdiSubWindow *frame : m_area->subWindowList()) {
        if (auto *child = qobject_cast<TChild *>(frame->widget()))
            all << child;
    }
    return all;
}

QList<TChild *> TMainForm::changedChildren() const
{
    QList<TChild *> changed = childWindows();
    changed.removeIf([](const TChild *child) { return !child->procedure.ChangesMade(); });
    return changed;
}

void TMainForm::closeEvent(QCloseEvent *event)
{
    // Closing a frame may ask the user by way of mayClose. The first refusal keeps the form open,
    // but the windows closed before it stay closed. The settings are saved only when all have
    // gone, and a failure there warns without keeping the form open.
    for (QMdiSubWindow *frame : m_area->subWindowList()) {
        if (!frame->close())
            return event->ignore();
    }
    if (const auto saved = SaveEditorSettings(); !saved)
        warn(saved.error());
}

void TMainForm::NewChild(Procedure procedure)
{
    // Counted before the new window is added: with two open, an unnamed procedure becomes
    // "Untitled Procedure (3)" and takes cascade place 2.
    const auto others = int(childWindows().size());
    auto *child = new TChild(std::move(procedure), m_copied);
    const QString &name = child->procedure.FileName;
    child->setWindowTitle(name.isEmpty() ? QString("Untitled Procedure (%1)").arg(others + 1) : name);
    child->mayClose = [this, child] { return mayClose(*child); };
    connect(child, &TChild::commandsChanged, this, &TMainForm::ToggleMenuItems);
    // A child in the background may report too, but only the active one may write to the shared
    // panels. The others' texts appear through showStatus() when they are activated.
    connect(child, &TChild::statusChanged, this, [this, child](int panel, const QString &text) {
        if (child == activeChild())
            m_panels[panel]->setText(text);
    });

    QMdiSubWindow *frame = m_area->addSubWindow(child);
    // Queued, so that ToggleMenuItems counts the windows after the frame's destruction has ended
    // and not in the middle of it.
    connect(frame, &QObject::destroyed, this, &TMainForm::ToggleMenuItems, Qt::QueuedConnection);
    frame->setGeometry(cascadePlace(others));
    child->show();
    m_area->setActiveSubWindow(frame);
    child->setFocus();
    child->showStatus();
    ToggleMenuItems();
}

void TMainForm::open()
{
    // An empty folder, or one that no longer exists, falls back to the system's procedure folder,
    // whichever dialog follows.
    if (gridSettings().OpenProcPath.isEmpty() || !platform::folderExists(gridSettings().OpenProcPath))
        gridSettings().OpenProcPath = systemSettings().ProcPath;
    if (const auto path =
            gridSettings().UseWindowsOpenDialog ? chooseWithFileDialog(this) : chooseProcedure(this))
        OpenProcFile(*path);
}

// Saves in place only if no prompt is wanted and the procedure has a fitting file name; otherwise
// even a plain Save goes through the file dialog. If that is cancelled, nothing is written and
// saved stays false.
void TMainForm::SaveProcedure(TChild &child, bool PromptToSave)
{
    Procedure &procedure = child.procedure;
    bool saved = false;
    const auto listErrors = [&] { child.showErrors(); };
    if (!PromptToSave && hasProcedureFileName(procedure)) {
        saved = saveInPlace(procedure, m_version, listErrors);
    } else {
        int form = 0;
        // The index of the chosen filter is cast to SaveForm, so saveFilters() must keep the order
        // of that enumeration. A negative index counts as the first form.
        if (const auto chosen = widgets::chooseFileToSave(this, saveRequest(procedure.FileName, &form)))
            saved = saveAs(procedure, *chosen, SaveForm(std::max(form, 0)), m_version, listErrors);
    }
    if (!procedure.FileName.isEmpty())
        child.setWindowTitle(procedure.FileName);
    if (saved)
        child.showErrors();
    else
        child.grid().UpdateGrid();
    RefreshRecentFilesMenu();
}

void TMainForm::SaveAll()
{
    QStringList names;
    // The title and not FileName, which is empty for a procedure that was never saved.
    for (const TChild *child : changedChildren())
        names << platform::fileNameOf(child->windowTitle());
    if (names.isEmpty())
        return inform("No procedure has been changed since it was saved.");
    if (confirmCarefully("Do you want to save these procedures?\n\n" + names.join(u'\n')))
        saveChanged();
}

// Saving the others would only lose what the editor doesn't know of them.
void TMainForm::saveChanged()
{
    for (TChild *child : changedChildren()) {
        // Brought to the front first, so that a dialog or error list that saving opens belongs to
        // the procedure the user sees. The child's parent is the frame that addSubWindow put
        // around it.
        m_area->setActiveSubWindow(qobject_cast<QMdiSubWindow *>(child->parentWidget()));
        SaveProcedure(*child, false);
    }
}

bool TMainForm::mayClose(TChild &child)
{
    if (!child.procedure.ChangesMade())
        return true;
    m_area->setActiveSubWindow(qobject_cast<QMdiSubWindow *>(child.parentWidget()));
    platform::Message question{.text = "Changes have been made.  Would you like to save?",
                               .severity = platform::Severity::Question,
                               .buttons = {Button::Yes, Button::No, Button::Cancel}};
    if (childWindows().size() > 1)
        question.buttons.push_back(Button::YesToAll);
    const Button answer = platform::ask(question);
    if (answer == Button::Yes)
        SaveProcedure(child, false);
    if (answer == Button::YesToAll)
        saveChanged();
    // Asks the procedure again instead of trusting the answer. After Cancel, or after a save that
    // failed or was called off, the changes are still there and the window stays open; No lets it
    // close and drops them.
    return answer == Button::No || !child.procedure.ChangesMade();
}

void TMainForm::deleteProcedures()
{
    if (systemSettings().VESK_ENG_MODE)
        return complain("You are not allowed to delete procedures.");
    runDeleteDialog(this);
}

void TMainForm::print(TChild &child, bool ShowPreview)
{
    constexpr int highestPage = 999;
    // An empty range stands for all pages, which is what a preview shows without asking. No value
    // from the print dialog means that nothing is printed.
    const auto pages = ShowPreview ? QPageRanges() : printing::Printer().runPrintDialog(highestPage, this);
    if (pages)
        PrintProcedure(this, child.procedure,
                       {child.grid().fittedColumnWidths(), logicalDpiX(), *pages, ShowPreview});
}

void TMainForm::changeSettings()
{
    if (!editSettings(this))
        return;
    for (TChild *child : childWindows())
        child->grid().applySettings();
    ToggleMenuItems();
}

} // namespace editor
