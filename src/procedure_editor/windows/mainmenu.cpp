/*
 * Builds the menus and the tool bar of the main window, keeps their actions in step with the open
 * windows, and arranges those windows. Every menu entry is made by command(), which first commits
 * the cell being edited; childCommand() adds the active child as the handler's argument. The tool
 * bar makes no actions of its own but looks up those of the menus by object name. ToggleMenuItems
 * and RefreshRecentFilesMenu derive what is enabled, visible or shown from the current state, so
 * they have to run after each change to it.
 */
#include "formats/rootconfig.h"
#include "printing/printer/printer.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/windows/aboutbox.h"
#include "procedure_editor/windows/child.h"
#include "procedure_editor/windows/grid/proceduregrid.h"
#include "procedure_editor/windows/mainform.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QToolBar>

namespace editor {

QAction *TMainForm::command(QMenu *menu, const widgets::ActionLook &look, std::function<void()> triggered)
{
    // A text that is still being typed counts, and a name that a list lacks has to be typed again first.
    QAction *added = widgets::action(this, look, [this, triggered = std::move(triggered)] {
        const TChild *child = activeChild();
        // If the grid refuses the text, the command is dropped and the user stays in the cell.
        // Without a window there is nothing to commit, and the command runs at once.
        if (!child || child->grid().commitEditor())
            triggered();
    });
    menu->addAction(added);
    return added;
}

QAction *TMainForm::childCommand(QMenu *menu, const widgets::ActionLook &look,
                                 std::function<void(TChild &)> triggered)
{
    // The child is looked up when the action is triggered, so one action serves whichever window
    // is active then. The list entry lets ToggleMenuItems disable the action while there is no
    // window.
    return m_childCommands.emplace_back(command(menu, look, [this, triggered] {
        if (TChild *child = activeChild())
            triggered(*child);
    }));
}

void TMainForm::makeFileMenu()
{
    QMenu *menu = menuBar()->addMenu("&File");
    menu->setObjectName("FileMenu");
    command(menu, {"New", "&New", "document-new", {"Ctrl+N"}, "New"}, [this] { NewChild(newProcedure()); });
    command(menu, {"Open", "&Open...", "document-open", {"Ctrl+O"}, "Open"}, [this] { open(); });
    childCommand(menu, {"Save", "&Save", "document-save", {"Ctrl+S"}, "Save"},
                 [this](TChild &child) { SaveProcedure(child, false); });
    // Made by command() and not childCommand(), because ToggleMenuItems enables it by the number
    // of windows.
    m_saveAll = command(menu, {"SaveAll", "S&ave All", "document-save-all", {"Ctrl+A"}, "Save All"},
                        [this] { SaveAll(); });
    childCommand(menu, {"SaveAs", "Save &As...", "document-save-as", {"Ctrl+Alt+S"}},
                 [this](TChild &child) { SaveProcedure(child, true); });
    command(menu, {"DeleteProcedure", "&Delete Procedure...", {}, {"Ctrl+Del"}},
            [this] { deleteProcedures(); });
    menu->addSeparator();
    childCommand(menu, {"PrintPreview", "Print Pre&view", "document-print-preview", {}, "Print Preview"},
                 [this](TChild &child) { print(child, true); });
    command(menu, {"PrintSetup", "P&rint Setup..."}, [this] { printing::Printer().runSetupDialog(this); });
    childCommand(menu, {"Print", "&Print", "document-print", {"Ctrl+P"}, "Print"},
                 [this](TChild &child) { print(child, false); });
    menu->addSeparator();
    for (int entry = 0; entry < shownRecentFiles; ++entry) {
        // Made without a text; RefreshRecentFilesMenu fills in and shows those whose entry holds a
        // path. The handler keeps the index and reads the path when triggered, so the text must be
        // refreshed whenever the list changes.
        m_recentFiles << command(menu, {QString("RecentFile%1").arg(entry)}, [this, entry] {
            // Passes a copy: OpenProcFile takes a reference and adds the path to the recent files
            // while it still uses it, which may change this very entry.
            OpenProcFile(QString(gridSettings().LastUsedFile[entry]));
        });
    }
    m_endOfRecentFiles = menu->addSeparator();
    command(menu, {"Exit", "E&xit"}, [this] { close(); });
}

void TMainForm::makeEditMenu()
{
    QMenu *menu = menuBar()->addMenu("&Edit");
    command(menu, {"Undo", "&Undo", {}, {"Ctrl+Z"}}, {})->setEnabled(false);
    menu->addSeparator();
    m_cut = childCommand(menu, {"Cut", "Cu&t", "edit-cut", {"Ctrl+X"}, "Cut"}, &TChild::CopyGrid);
    m_copy = childCommand(menu, {"Copy", "&Copy", "edit-copy", {"Ctrl+C"}, "Copy"}, &TChild::CopyGrid);
    m_paste = childCommand(menu, {"Paste", "&Paste", "edit-paste", {"Ctrl+V"}, "Paste"}, &TChild::PasteGrid);
    menu->addSeparator();
    childCommand(menu, {"InsertStep", "&Insert Step", {}, {"Ctrl+I"}}, &TChild::InsertStep);
    childCommand(menu, {"DeleteStep", "&Delete Step", {}, {"Ctrl+D"}}, &TChild::DeleteStep);
    childCommand(menu, {"ClearCell", "C&lear Cell", {}, {"Ctrl+L"}}, &TChild::ClearCell);
    menu->addSeparator();
    childCommand(menu,
                 {"CheckProcedure", "C&heck Procedure", "tools-check-spelling", {"Ctrl+H"}, "Syntax Check"},
                 &TChild::checkSyntax);
    // The separator is in the list so that it is hidden together with its commands. A braced list
    // is evaluated from left to right, which puts the separator above them in the menu.
    m_formationCommands = {
        menu->addSeparator(),
        childCommand(menu, {"SetGradeProfile", "&Set grade profile"}, &TChild::setGradeProfile),
        childCommand(menu, {"TrayActions", "&Tray actions"}, &TChild::setTrayAction)};
}

void TMainForm::makeOtherMenus()
{
    command(menuBar()->addMenu("&Options"), {"Settings", "&Settings"}, [this] { changeSettings(); });
    QMenu *window = menuBar()->addMenu("&Window");
    command(window, {"TileHorizontal", "Tile &Horizontal"}, [this] { tile(Qt::Horizontal); });
    command(window, {"TileVertical", "Tile &Vertical"}, [this] { tile(Qt::Vertical); });
    command(window, {"Cascade", "&Cascade"}, [this] { cascade(); });
    QMenu *help = menuBar()->addMenu("&Help");
    command(help, {"Help", "Help", "help-contents", {}, "Help"}, [] {
        widgets::showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory.");
    });
    command(help, {"About", "&About"}, [this] { showAboutBox(this, m_version); });
}

void TMainForm::makeToolBar()
{
    QToolBar *bar = addToolBar("Tools");
    bar->setMovable(false);
    // Takes the entry for this bar out of the main window's context menu, so that the user can't
    // hide the bar there.
    bar->toggleViewAction()->setVisible(false);
    // These are the object names given in the menus above. A name that no action bears would make
    // findChild return null, so renaming an action means changing it here too.
    for (const QString name : {"New", "Open", "Save", "SaveAll", "", "Print", "PrintPreview", "", "Cut",
                               "Copy", "Paste", "", "CheckProcedure", "Help"}) {
        if (name.isEmpty())
            bar->addSeparator();
        else
            bar->addAction(findChild<QAction *>(name));
    }
}

void TMainForm::RefreshRecentFilesMenu()
{
    // Counts the entries shown, not the places in the list: if the first is empty and the next two
    // hold paths, those are numbered 1 and 2.
    int shown = 0;
    for (int entry = 0; entry < shownRecentFiles; ++entry) {
        QString path = gridSettings().LastUsedFile[entry];
        m_recentFiles[entry]->setVisible(!path.isEmpty());
        // A single ampersand would mark a shortcut letter and vanish from the text, so "R&D" is
        // written as "R&&D".
        if (!path.isEmpty())
            m_recentFiles[entry]->setText(QString("&%1 ").arg(++shown) + path.replace(u'&', "&&"));
    }
    m_endOfRecentFiles->setVisible(shown > 0);
}

void TMainForm::ToggleMenuItems()
{
    const TChild *child = activeChild();
    for (QAction *each : std::as_const(m_childCommands))
        each->setEnabled(child != nullptr);
    // Hidden and not just disabled, since this depends on the kind of system and not on the active
    // window.
    for (QAction *each : std::as_const(m_formationCommands))
        each->setVisible(isFormationSystem());
    m_saveAll->setEnabled(childWindows().size() > 1);
    m_cut->setEnabled(child && child->canCopy());
    m_copy->setEnabled(m_cut->isEnabled());
    m_paste->setEnabled(child && m_copied.canBePasted());
}

void TMainForm::cascade()
{
    // The stacking order ends with the topmost window, which thus gets the last place and keeps
    // its title bar uncovered.
    for (int place = 0; QMdiSubWindow * frame : m_area->subWindowList(QMdiArea::StackingOrder)) {
        // A maximised or minimised window has to be restored before its new geometry can show.
        frame->showNormal();
        frame->setGeometry(cascadePlace(place++));
    }
}

QRect TMainForm::cascadePlace(int place) const
{
    constexpr int distance = 20, length = 8;
    // Each place lies 20 pixels further in, and after eight it starts again: place 3 gives 60,
    // place 7 gives 140 and place 8 gives 0. The lower right corner stays put, so the later
    // windows are smaller.
    const int corner = place % length * distance;
    return m_area->viewport()->rect().adjusted(corner, corner, 0, 0);
}

// Horizontal: each window takes the whole width.
void TMainForm::tile(Qt::Orientation orientation)
{
    const QList<QMdiSubWindow *> frames = m_area->subWindowList();
    const QSize room = m_area->viewport()->size();
    // Multiplies before dividing, so that rounding doesn't add up: in a height of 800, three
    // windows start at 0, 266 and 533, each 266 high. Without windows the loop body, and with it
    // the division by count, isn't reached.
    for (int count = int(frames.size()), place = 0; place < count; ++place) {
        frames[place]->showNormal();
        if (orientation == Qt::Horizontal)
            frames[place]->setGeometry(0, place * room.height() / count, room.width(), room.height() / count);
        else
            frames[place]->setGeometry(place * room.width() / count, 0, room.width() / count, room.height());
    }
}

} // namespace editor
