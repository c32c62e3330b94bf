/*
 * Fills the menu bar, its menus and the grid's context menu, and ties the items to code of the
 * main window. Small helpers create an item and, for a choice, put it in a group; the menu
 * builders call them and then set visibility, enabling or check marks on the action they get back.
 * Items that depend on the installation are still created and merely hidden. The Next and Prior
 * variants of the change commands come from one builder, run once for each direction.
 */
#include "viewer/windows/main/mainwindow.h"

#include "viewer/windows/dialogs/aboutbox.h"
#include "viewer/windows/grid/recordgrid.h"
#include "widgets/fields/controls.h"

#include <QActionGroup>
#include <QMenuBar>

namespace viewer {
namespace {

// Takes a QWidget rather than a QMenu, so the same helper serves menus, the menu bar and the
// grid's view. Without keys the QKeySequence is empty and the item gets no shortcut.
QAction *addItem(QWidget *menu, const QString &name, const QString &caption, std::function<void()> clicked,
                 const char *keys = "")
{
    QAction *item = widgets::action(menu, {.name = name, .caption = caption, .keys = QKeySequence(keys)},
                                    std::move(clicked));
    menu->addAction(item);
    return item;
}

QAction *addChoice(QMenu *menu, QActionGroup *group, const QString &name, const QString &caption,
                   std::function<void()> clicked)
{
    // The group is what unchecks the other items; its exclusion policy decides whether a click can
    // clear the checked one.
    QAction *item = group->addAction(addItem(menu, name, caption, std::move(clicked)));
    item->setCheckable(true);
    return item;
}

struct ChangeCommand {
    const char *name, *caption;
    int entry;
    const char *nextKeys, *priorKeys;
};
// A key sequence should belong to one action of the window: Qt treats a shared one as ambiguous
// and triggers neither.
constexpr ChangeCommand changeCommands[] = {
    {"CycleP", "Cycle P", entry::CycleP, "F4", "Ctrl+F4"},
    {"CycleC", "Cycle C", entry::CycleC, "Ctrl+C", "Ctrl+Alt+C"},
    {"Step", "Step", entry::Step, "F6", "Ctrl+F6"},
    {"Capacity", "Capacity", entry::Capacity, "F7", "Ctrl+F7"},
    {"Energy", "Energy", entry::Energy, "F8", "Ctrl+F8"},
    {"Current", "Current", entry::Current, "F9", "Ctrl+F9"},
    {"Voltage", "Voltage", entry::Voltage, "F10", "Ctrl+F10"},
    {"MD", "MD", entry::Mode, "F11", "Ctrl+F11"},
    {"ES", "ES", entry::ESCode, "F12", "Ctrl+F12"},
    {"IRange", "I Range", entry::IRange, "Ctrl+R", "Ctrl+Alt+R"},
};

} // namespace

void TDataScope2Form::makeFileMenu()
{
    QMenu *menu = menuBar()->addMenu("&File");
    addItem(menu, "Open1", "&Open", [this] { Open1Click(); });
    // The default Load keeps the place and tells the findings, and doesn't count as automatic.
    addItem(
        menu, "Refresh1", "Refresh", [this] { reload({}); }, "F5");
    AutoRefresh1 = addItem(menu, "AutoRefresh1", "Auto Refresh", [this] { AutoRefresh1Click(); });
    AutoRefresh1->setCheckable(true);
    makeSortMenu(menu, ActiveDirectory);
    makeSortMenu(menu, OtherDirectories);
    addItem(menu, "Searchfiles1", "Search File(s)", [this] {
        Searchfiles1Click();
    })->setVisible(m_system.ShowLostRec);
    menu->addSeparator();
    addItem(menu, "SaveAs1", "Save &As...", [this] { SaveAs1Click(); });
    addItem(menu, "SetupPrinter1", "&Setup Printer", [this] { SetupPrinter1Click(); });
    addItem(menu, "PrintPreview1", "P&rint Preview", [this] { print(true); });
    addItem(menu, "Print1", "&Print", [this] { print(false); });
    menu->addSeparator();
    addItem(menu, "Exit1", "E&xit", [this] { close(); });
}

void TDataScope2Form::makeSortMenu(QMenu *parent, FolderKind kind)
{
    const QString folder = kind == ActiveDirectory ? "Active" : "Archive";
    QMenu *menu = parent->addMenu(folder + " Dir Sort");
    auto *group = new QActionGroup(menu);
    // The captions are paired with the sort constants by counting up from ByFileName, so their
    // order here has to follow those values.
    for (quint8 order = ByFileName;
         QString caption : {"Filename", "Channel Number", "File Age", "Start Date"}) {
        // Captures this pass's order by value, before the order++ below: the item for "Channel
        // Number" stores ByFileName + 1.
        const auto UpdateDirSort = [this, kind, order] {
            m_settings.FolderSortBy[kind] = order;
            saveSettings();
        };
        addChoice(menu, group, folder + QString(caption).remove(u' '), caption, UpdateDirSort)
            ->setChecked(m_settings.FolderSortBy[kind] == order++);
    }
}

void TDataScope2Form::makeDataMenu()
{
    QMenu *menu = menuBar()->addMenu("&Data");
    addItem(menu, "mnuFilter", "F&ilter...", [this] { mnuFilterClick(); });
    addItem(
        menu, "mnuFind", "&Find", [this] { mnuFindClick(); }, "Ctrl+F");
    mnuFindAgain = addItem(
        menu, "mnuFindAgain", "&Search Again", [this] { findNext(); }, "F3");
    // Replaces the shortcut set by addItem(), so plain F3 has to be in the list again; standing
    // first, it is the one the menu shows.
    mnuFindAgain->setShortcuts(
        {Qt::Key_F3, Qt::SHIFT | Qt::Key_F3, Qt::CTRL | Qt::Key_F3, Qt::ALT | Qt::Key_F3});
    mnuFindAgain->setEnabled(false);
    makeChangeMenu(menu, Next);
    makeChangeMenu(menu, Prior);
    menu->addSeparator();
    addItem(menu, "mnuOptions", "&Options...", [this] { mnuOptionsClick(); });
    mnuSTOptions = addItem(menu, "mnuSTOptions", "Scope Trace Options", [this] { mnuSTOptionsClick(); });
    mnuSTOptions->setVisible(false);
    addItem(menu, "mnuEditMassAreaVolume1", "Edit Mass/Area/Volume",
            [this] { mnuEditMassAreaVolume1Click(); });
    addItem(menu, "ShowTestProcedure1", "Show Test &Procedure", [this] {
        if (LocateDataFile())
            pickProcedure(FileName);
    });
    QMenu *review = menu->addMenu("Test Review Options");
    // Hides the whole submenu through its action; the review items are built all the same.
    review->menuAction()->setVisible(m_system.ShowDevelopment);
    makeReviewMenu(review, "Power", &ToleranceChoice::power);
    makeReviewMenu(review, "Resist", &ToleranceChoice::resistance);
}

void TDataScope2Form::makeChangeMenu(QMenu *parent, Direction direction)
{
    const bool next = direction == Next;
    const QString way = next ? "Next" : "Prior";
    QMenu *menu = parent->addMenu(way + " Change");
    for (const ChangeCommand &command : changeCommands) {
        // The direction is part of the object name, as in CyclePNext on F4 and CyclePPrior on
        // Ctrl+F4, so both menus can share the table. The lambda keeps its own copy of the
        // command.
        addItem(
            menu, command.name + way, command.caption,
            [this, command, direction] { goToChange(command.entry, command.caption, direction); },
            next ? command.nextKeys : command.priorKeys);
    }
    addItem(
        menu, "Sublvl1" + way, next ? "Sub. lvl" : "Sub.lvl",
        [this, next, direction] {
            goToChange(entry::SubRoutine, next ? "SubRoutine" : "SunRoutine", direction);
        },
        next ? "Ctrl+S" : "Ctrl+Alt+S");
    menu->addSeparator();
    // Hiding the action also keeps its shortcut from firing.
    addItem(
        menu, "MissingRecord" + way, "Missing Record", [this, direction] { goToMissingBlock(direction); },
        next ? "Ctrl+M" : "Ctrl+Alt+M")
        ->setVisible(m_system.ShowLostRec);
}

// A second click on the checked item switches the check off.
void TDataScope2Form::makeReviewMenu(QMenu *parent, const QString &quantity, Review ToleranceChoice::*review)
{
    QMenu *menu = parent->addMenu("Check " + quantity + " Tolerance");
    menu->menuAction()->setCheckable(true);
    auto *group = new QActionGroup(menu);
    // A plain exclusive group would keep its checked item checked; this policy allows none at all.
    group->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
    for (const auto &item :
         {std::pair(Review::Mode, "Mode"), {Review::Limit, "Limit"}, {Review::End, "End"}}) {
        const auto choose = [this, menu, review, chosen = item.first] {
            // Compares before it assigns. With power at Off, a click on Limit gives true, sets
            // power to Limit and reloads; another click on Limit gives false and sets Off, without
            // a reload.
            const bool on = m_tolerances.CheckTolerance = m_tolerances.*review != chosen;
            m_tolerances.*review = on ? chosen : Review::Off;
            menu->menuAction()->setChecked(on);
            if (on)
                reload({});
        };
        // The member pointer tells the two menus apart: End can be chosen for power and is greyed
        // out for resistance.
        addChoice(menu, group, "mnu" + quantity + item.second, item.second, choose)
            ->setEnabled(item.first != Review::End || review == &ToleranceChoice::power);
    }
}

void TDataScope2Form::makeOtherMenus()
{
    Next1 = addItem(menuBar(), "Next1", "&Next", [this] { stepThroughFolder(Next); });
    Prior1 = addItem(menuBar(), "Prior1", "&Prior", [this] { stepThroughFolder(Prior); });
    Next1->setEnabled(false);
    Prior1->setEnabled(false);
    QMenu *help = menuBar()->addMenu("&Help");
    addItem(help, "Help2", "&Help", [this] { Help2Click(); });
    addItem(help, "mnuAbout", "&About", [this] {
        TAboutBox about(this);
        widgets::runModal(about);
    });
    // With this policy Qt builds the context menu from the view's own actions, which is why the
    // item is added to the view.
    m_grid->view().setContextMenuPolicy(Qt::ActionsContextMenu);
    addItem(&m_grid->view(), "Showtestprocedure2", "Show Test Procedure", [this] { showProcedureOfRow(); });
}

} // namespace viewer
