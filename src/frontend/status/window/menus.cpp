/*
 * Builds the main window's menu bar and tool bar and carries each command to the channel it is
 * aimed at. The add() overloads wrap a command so that its aim is fixed when the action fires: the
 * one in m_menuAim while the Actions menu holds one, else presentAim(). popUpActions and the show
 * and hide handlers of makeActionsMenu set and clear that shared aim. makeToolBar reuses the
 * actions of the menus and finds them by object name, so makeMenus has to run first. Settings
 * decide which entries show, and they are looked at once, while the menus are built.
 */
#include "frontend/status/window/mainstatus.h"

#include "controls/spinedit.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/status/channels/selection.h"
#include "frontend/status/commands/about.h"
#include "frontend/status/commands/launchers.h"
#include "frontend/status/intermediate/printout.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "widgets/fields/controls.h"
#include "widgets/input/quickstarts.h"
#include "widgets/program.h"

#include <QAbstractButton>
#include <QMenuBar>
#include <QToolBar>

namespace frontend {
namespace {

using platform::isOneOf;
using widgets::ActionLook;

constexpr QStringView miscOptions = u"Misc_Options";

// The bar owns the new menu. A QMenu keeps the tooltips of its actions to itself unless told
// otherwise, and many entries here carry one.
QMenu *addMenu(QMenuBar &bar, const QString &name, const QString &caption)
{
    QMenu *menu = bar.addMenu(caption);
    menu->setObjectName(name);
    menu->setToolTipsVisible(true);
    return menu;
}

// Of the channel, or of none.
std::function<void(const std::optional<Aim> &)> launching(void (*program)(std::optional<int>))
{
    // An aim at channel 5 starts the program with 5, and no aim starts it with nullopt. The lambda
    // holds a plain function pointer, so nothing has to outlive it.
    return [program](const std::optional<Aim> &aim) {
        program(aim ? std::optional(aim->channel) : std::nullopt);
    };
}

// What is typed behind a command is another channel: 5 behind 1 would be 15.
void markNumberOfChannel(QWidget *focus)
{
    // The cast gives null for another kind of widget and also when nothing has the focus, so one
    // test covers both.
    auto *box = qobject_cast<controls::SpinEditX *>(focus);
    if (box && box->isName)
        box->selectAll();
}

bool mayClearAll()
{
    // If System.ini can't be loaded, an empty one stands in and the default 0 applies, so clearing
    // stays allowed. Only the value 1 forbids it.
    return loadSystemIni().value_or(platform::IniFile()).readInt(miscOptions, u"No_Clear_All", 0) != 1;
}

// The key is written back, for the laboratory to find it.
QString systemCaption()
{
    // Filled inside the callback below, and used after it for the caption.
    QString company;
    const Result<void> stored = changeSystemIni([&](platform::IniFile &ini) {
        company = GetIniString(ini, miscOptions, u"Company");
        ini.writeString(miscOptions, u"Company", company);
    });
    // A failed write is only logged, since the caption can be made without it.
    if (!stored)
        qWarning().noquote() << stored.error();
    // SystemID "Lab1" with company "Demo" gives "Lab1 - Demo"; without a company it is "Lab1"
    // alone.
    return company.isEmpty() ? paths().SystemID : paths().SystemID + " - " + company;
}

} // namespace

// The aim is copied into the inner lambda at the moment the action fires, before outsideTimer
// takes over. The command therefore keeps its channel even if the closing menu resets m_menuAim or
// another channel is selected before it runs. An entry that isn't shown is still created, only
// invisible.
QAction *MainStatus::add(QMenu *menu, const ActionLook &look, const AimedCommand &command, bool shown)
{
    QAction *added = widgets::action(menu, look, [this, command] {
        markNumberOfChannel(focusWidget());
        outsideTimer([command, aim = m_menuAim ? m_menuAim : presentAim()] { command(aim); });
    });
    added->setVisible(shown);
    menu->addAction(added);
    // Returned so that the caller can go on with it, as makeActionsMenu does to disable "Clear
    // All".
    return added;
}

// For commands that need no channel: the aim is still worked out by the other overload and then
// dropped here.
QAction *MainStatus::add(QMenu *menu, const ActionLook &look, const std::function<void()> &command,
                         bool shown)
{
    return add(
        menu, look, [command](const std::optional<Aim> &) { command(); }, shown);
}

// Ties a command to main_menu but leaves the channel open; add() supplies it when the action
// fires.
MainStatus::AimedCommand MainStatus::issuing(Command command)
{
    return [this, command](const std::optional<Aim> &aim) { main_menu(command, aim); };
}

// While the menu is open its test may go on, and others select channels.
void MainStatus::popUpActions(const std::optional<Aim> &aim)
{
    // Has to be set before the menu opens, because the aboutToShow handler fills in presentAim()
    // only where no aim is there yet. popup() returns at once, so the aim must outlast this
    // method.
    m_menuAim = aim;
    m_actionsMenu->popup(QCursor::pos());
}

// The search goes down through the menus to their actions. It gives null if no action has the
// name, so a renamed entry must be renamed in makeToolBar too.
QAction *MainStatus::item(const QString &name) const
{
    return menuBar()->findChild<QAction *>(name);
}

// The order of the calls is the order on the bar: File, View, Tools, Actions, Maintenance, Help.
void MainStatus::makeMenus()
{
    QMenu *file = addMenu(*menuBar(), "mnuFile", "&File");
    add(file, {"mnuPrint", "&Print intermediate", "document-print", {}, "On the tab Intermediate"},
        [this] { printIntermediate(m_channels, this); });
    file->addSeparator();
    add(file, {"mnuSd", "&Shutdown and exit", "application-exit"}, [this] { m_shutdown.shutdown_click(); });

    QMenu *view = addMenu(*menuBar(), "mnuView", "&View");
    add(view, {"mnuDetailed", "&Detailed"}, issuing(Command::Detailed));
    add(view, {"mnuInterm", "&Intermediate"}, issuing(Command::Intermediate));
    // Takes the whole menu off the bar, while its two actions remain as objects.
    view->menuAction()->setVisible(false);

    makeToolsMenu();
    makeActionsMenu();

    QMenu *setup = addMenu(*menuBar(), "mnuSetup", "&Maintenance");
    // Commands made by issuing() all end in main_menu, whereas the others call their function
    // directly.
    add(setup, {"mnuMaint", "&Setup and maintenance", "configure"}, issuing(Command::Maintenance));
    add(setup, {"mnuShowCommStats", "Show Comm Stats"}, issuing(Command::CommStats),
        state().debugSwitches.EnableCommStats != 0);

    QMenu *help = addMenu(*menuBar(), "MnuHlp", "&Help");
    add(help, {"MnuHlpT", "Help &Topics", "help-contents", Qt::Key_F1, "Help"}, issuing(Command::Help));
    add(help, {"mnuabout", "&About", "help-about"}, [] { alert(aboutText()); });
}

// Each condition is worked out here and passed as the "shown" argument, so a setting that changes
// later doesn't alter the menu. The programs started through launching() are told the channel; the
// editors and the label printer are started without one.
void MainStatus::makeToolsMenu()
{
    const Settings &system = settings();
    const int type = system.SystemType;
    QMenu *tools = addMenu(*menuBar(), "mnuUtil", "&Tools");
    add(tools,
        {"mnuProcedureEditor",
         "&Procedure Workbench",
         "document-edit",
         {},
         "ProcedureWorkbench test procedure editor"},
        startProcedureEditor);
    add(tools, {"mnugraph", "&KVEL Graph", "office-chart-line", {}, "KVEL graphical data analysis tool"},
        launching(startDataClient));
    add(tools, {"mnuDataViewer", "&Data Scope", "view-list-details", {}, "DataScope data viewer"},
        launching(startDataViewer));
    // Shown for type 0 and from 5 up, so types 1 to 4 go without it.
    add(tools, {"mnuEditWaveform", "Edit Waveform"}, startWaveformEditor, type == 0 || type >= 5);
    add(tools, {"mnuEditRegime", "Edit &Regimes"}, startRegimeEditor, system.UseRegime);
    add(tools, {"mnuEditCAN", "Edit &CAN profile"}, startCanProfileEditor, system.CAN_Channels > 0);
    add(tools, {"mnuPrintBarcode", "Print &Barcodes", "view-barcode"}, startLabelPrinter);
    tools->addSeparator();
    // The number comes from the DLL and not from the settings, so the DLL must be able to answer
    // by the time the menus are built.
    add(tools, {"mnuFRA", "&FRA details"}, issuing(Command::FraDetails), dll::FRACount() > 0);
    add(
        tools, {"mnuEV", "&Environmental chamber details"}, [this] { showChambers(); },
        system.Environmental_Chamber > 0);
    add(tools, {"mnuSMB", "&SMB details"}, issuing(Command::SmbDetails), system.hasSmartBatteryBoards());
    // Types 1 to 3 and those above 7 don't get this entry.
    add(tools, {"mnuAlg", "&Functions details"}, issuing(Command::FunctionsDetails),
        isOneOf(type, 0, 4, 5, 6, 7));
    add(tools, {"mnuT4Details", "System details"}, issuing(Command::SystemDetails), isOneOf(type, 4, 5));
    add(
        tools, {"mnuCAN", "&CAN details"}, [] { dll::ShowCAN(); }, system.CAN_Channels > 0);
    // The callback takes an Aim and not an optional one, so it can use the channel without a test;
    // onAimed turns it into a command that add() accepts.
    add(tools, {"mnuCellBalance", "Cell Balancing details"},
        onAimed([](const Aim &aim) { dll::ShowCellBalanceDetails(aim.channel); }),
        system.CellBalanceBoards != 0);
    // The file is looked for only now. One that appears while the program runs has no effect on
    // the entry.
    add(
        tools, {"mnuR950Aux", "R950 Auxiliaries"}, [] { dll::ShowR950AuxDetails(); },
        platform::fileExists(paths().TrevikPath + "\\R950_Aux.bin"));
}

void MainStatus::makeActionsMenu()
{
    // One menu serves both the bar and the right click, which is why it is kept in a member for
    // popUpActions.
    QMenu *menu = m_actionsMenu = addMenu(*menuBar(), "mnuActions", "&Actions");
    // Opened from the bar, the menu has no aim yet and takes the present one, which then holds for
    // as long as it is open. An aim from popUpActions is left alone.
    connect(menu, &QMenu::aboutToShow, this, [this] {
        if (!m_menuAim)
            m_menuAim = presentAim();
    });
    // Queued: the menu closes before its command. A right click on another cell has opened it again by then.
    connect(
        menu, &QMenu::aboutToHide, this,
        [this] {
            // Example: the menu is open for channel 3 and a right click on channel 5 closes it.
            // popUpActions stores 5 and opens it again, and only then does this queued call run.
            // It finds the menu visible and keeps 5; without the test, the command would go to
            // presentAim() instead.
            if (!m_actionsMenu->isVisible())
                m_menuAim.reset();
        },
        Qt::QueuedConnection);
    add(menu, {"mnuToggleSelect", "&Toggle select"},
        onAimed([this](const Aim &aim) { clickChannel(m_channels, aim.channel); }));
    add(menu, {"mnuProced", "&Start test", "media-playback-start", {}, "Start test"},
        issuing(Command::StartTest));
    add(menu, {"mnuStartFile", "&Start test with file"}, issuing(Command::StartWithFile));
    // Hidden on system types 1 and 3.
    add(menu, {"mnuJump", "&Jump to", "go-jump", {}, "On the tab Detailed: go on at another step"},
        issuing(Command::JumpTo), !isOneOf(settings().SystemType, 1, 3));
    add(menu, {"mnuSusp", "S&uspend", "media-playback-pause", {}, "Suspend active test(s)"},
        issuing(Command::Suspend));
    add(menu, {"mnuResu", "&Resume", "media-seek-forward", {}, "Resume suspended test"},
        issuing(Command::Resume));
    add(menu,
        {"mnuForceStep",
         "&Force step",
         "media-skip-forward",
         {},
         "On the tab Detailed: end the running step"},
        onAimed([this](const Aim &aim) { m_forceStep.toNextStep(aim); }));
    add(menu, {"mnuForceStepToStep", "Force step To Step"}, onAimed(ForceStep::toChosenStep), false);
    add(menu, {"mnuClCh", "&Clear channel", "edit-clear", {}, "Clear completed channel"},
        issuing(Command::ClearChannel));
    // Disabled and not hidden. The tool bar shows the same action, so its button is greyed along
    // with the entry.
    add(menu, {"mnuClAll", "Clear &All", "edit-clear-all", {}, "Clear all completed channels"},
        issuing(Command::ClearAll))
        ->setEnabled(mayClearAll());
    add(menu, {"mnuResetCh", "&Reset Channel", "process-stop", {}, "Stop and reset channel"},
        issuing(Command::StopAndReset));
    // The separator follows the same setting as the two entries below it, or a bare line would end
    // the menu.
    menu->addSeparator()->setVisible(settings().Enable_Password);
    add(menu, {"mnuLogin", "&Log in"}, SessionLogIn, settings().Enable_Password);
    add(menu, {"mnuLogout", "Log &out"}, SessionLogOut, settings().Enable_Password);
}

// The buttons are the menu's own actions, so captions, enabling and aiming need no second handling
// here.
void MainStatus::makeToolBar()
{
    m_toolBar = addToolBar("Commands");
    m_toolBar->setObjectName("Toolbar1");
    m_toolBar->setMovable(false);
    m_toolBar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    // An empty name stands for a separator. Each other name must belong to an action that the
    // menus have already created.
    for (const QString name : {"mnuProcedureEditor", "mnugraph", "mnuDataViewer", "", "mnuProced", "mnuSusp",
                               "mnuResu", "", "mnuClCh", "mnuClAll", "mnuResetCh", "", "MnuHlpT"}) {
        if (name.isEmpty())
            m_toolBar->addSeparator();
        else
            m_toolBar->addAction(item(name));
    }
    // Each click would open one more window. Commands for channels take them all, above all "Suspend".
    for (const QString name : {"mnuProcedureEditor", "mnugraph", "mnuDataViewer"}) {
        // The button exists only once its action has been added to the bar, so this loop must
        // follow the one above, and its names must be among those there. The result is used
        // without a test for null.
        auto *button = qobject_cast<QAbstractButton *>(m_toolBar->widgetForAction(item(name)));
        widgets::ignoreQuickStarts(*button, [] { return true; });
    }
    QLabel *system = widgets::label("SystemIDLabel", systemCaption());
    widgets::setEmphasis(*system, 20);
    widgets::setColors(*system, Qt::blue);
    system->setIndent(fontMetrics().height());
    // The label takes the room that the buttons leave. With a minimum width of 1, a long caption
    // is cut off and doesn't force the window to be wider.
    system->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    system->setMinimumWidth(1);
    m_toolBar->addWidget(system);
}

} // namespace frontend
