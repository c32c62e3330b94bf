#include "frontend/status/window/mainstatus.h"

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
#include "widgets/program.h"

#include <QMenuBar>
#include <QToolBar>

namespace frontend {
namespace {

using platform::isOneOf;
using widgets::ActionLook;

constexpr QStringView miscOptions = u"Misc_Options";

QMenu *addMenu(QMenuBar &bar, const QString &name, const QString &caption)
{
    QMenu *menu = bar.addMenu(caption);
    menu->setObjectName(name);
    menu->setToolTipsVisible(true);
    return menu;
}

std::function<void()> issuing(MainStatus *window, Command command)
{
    return [=] { window->main_menu(command); };
}

bool mayClearAll()
{
    return loadSystemIni().value_or(platform::IniFile()).readInt(miscOptions, u"No_Clear_All", 0) != 1;
}

// The key is written back, for the laboratory to find it.
QString systemCaption()
{
    QString company;
    const Result<void> stored = changeSystemIni([&](platform::IniFile &ini) {
        company = GetIniString(ini, miscOptions, u"Company");
        ini.writeString(miscOptions, u"Company", company);
    });
    if (!stored)
        qWarning().noquote() << stored.error();
    return company.isEmpty() ? paths().SystemID : paths().SystemID + " - " + company;
}

} // namespace

QAction *MainStatus::add(QMenu *menu, const ActionLook &look, const std::function<void()> &command,
                         bool shown)
{
    QAction *added = widgets::action(menu, look, [this, command] { outsideTimer(command); });
    added->setVisible(shown);
    menu->addAction(added);
    return added;
}

QAction *MainStatus::item(const QString &name) const
{
    return menuBar()->findChild<QAction *>(name);
}

void MainStatus::makeMenus()
{
    QMenu *file = addMenu(*menuBar(), "mnuFile", "&File");
    add(file, {"mnuPrint", "&Print intermediate", "document-print", {}, "On the tab Intermediate"},
        [this] { printIntermediate(m_channels, this); });
    file->addSeparator();
    add(file, {"mnuSd", "&Shutdown and exit", "application-exit"}, [this] { m_shutdown.shutdown_click(); });

    QMenu *view = addMenu(*menuBar(), "mnuView", "&View");
    add(view, {"mnuDetailed", "&Detailed"}, issuing(this, Command::Detailed));
    add(view, {"mnuInterm", "&Intermediate"}, issuing(this, Command::Intermediate));
    view->menuAction()->setVisible(false);

    makeToolsMenu();
    makeActionsMenu();

    QMenu *setup = addMenu(*menuBar(), "mnuSetup", "&Maintenance");
    add(setup, {"mnuMaint", "&Setup and maintenance", "configure"}, issuing(this, Command::Maintenance));
    add(setup, {"mnuShowCommStats", "Show Comm Stats"}, issuing(this, Command::CommStats),
        state().debugSwitches.EnableCommStats != 0);

    QMenu *help = addMenu(*menuBar(), "MnuHlp", "&Help");
    add(help, {"MnuHlpT", "Help &Topics", "help-contents", Qt::Key_F1, "Help"}, issuing(this, Command::Help));
    add(help, {"mnuabout", "&About", "help-about"}, [] { alert(aboutText()); });
}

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
        [this] { startDataClient(channelOfTab()); });
    add(tools, {"mnuDataViewer", "&Data Scope", "view-list-details", {}, "DataScope data viewer"},
        [this] { startDataViewer(channelOfTab()); });
    add(tools, {"mnuEditWaveform", "Edit Waveform"}, startWaveformEditor, type == 0 || type >= 5);
    add(tools, {"mnuEditRegime", "Edit &Regimes"}, startRegimeEditor, system.UseRegime);
    add(tools, {"mnuEditCAN", "Edit &CAN profile"}, startCanProfileEditor, system.CAN_Channels > 0);
    add(tools, {"mnuPrintBarcode", "Print &Barcodes", "view-barcode"}, startLabelPrinter);
    tools->addSeparator();
    add(tools, {"mnuFRA", "&FRA details"}, issuing(this, Command::FraDetails), dll::FRACount() > 0);
    add(
        tools, {"mnuEV", "&Environmental chamber details"}, [this] { showChambers(); },
        system.Environmental_Chamber > 0);
    add(tools, {"mnuSMB", "&SMB details"}, issuing(this, Command::SmbDetails),
        system.hasSmartBatteryBoards());
    add(tools, {"mnuAlg", "&Functions details"}, issuing(this, Command::FunctionsDetails),
        isOneOf(type, 0, 4, 5, 6, 7));
    add(tools, {"mnuT4Details", "System details"}, issuing(this, Command::SystemDetails),
        isOneOf(type, 4, 5));
    add(
        tools, {"mnuCAN", "&CAN details"}, [] { dll::ShowCAN(); }, system.CAN_Channels > 0);
    add(
        tools, {"mnuCellBalance", "Cell Balancing details"},
        [this] { onChannel(dll::ShowCellBalanceDetails); }, system.CellBalanceBoards != 0);
    add(
        tools, {"mnuR950Aux", "R950 Auxiliaries"}, [] { dll::ShowR950AuxDetails(); },
        platform::fileExists(paths().TrevikPath + "\\R950_Aux.bin"));
}

void MainStatus::makeActionsMenu()
{
    QMenu *menu = m_actionsMenu = addMenu(*menuBar(), "mnuActions", "&Actions");
    add(menu, {"mnuToggleSelect", "&Toggle select"},
        [this] { onChannel([this](int channel) { clickChannel(m_channels, channel); }); });
    add(menu, {"mnuProced", "&Start test", "media-playback-start", {}, "Start test"},
        issuing(this, Command::StartTest));
    add(menu, {"mnuStartFile", "&Start test with file"}, issuing(this, Command::StartWithFile));
    add(menu, {"mnuJump", "&Jump to", "go-jump", {}, "On the tab Detailed: go on at another step"},
        issuing(this, Command::JumpTo), !isOneOf(settings().SystemType, 1, 3));
    add(menu, {"mnuSusp", "S&uspend", "media-playback-pause", {}, "Suspend active test(s)"},
        issuing(this, Command::Suspend));
    add(menu, {"mnuResu", "&Resume", "media-seek-forward", {}, "Resume suspended test"},
        issuing(this, Command::Resume));
    add(menu,
        {"mnuForceStep",
         "&Force step",
         "media-skip-forward",
         {},
         "On the tab Detailed: end the running step"},
        [this] { onChannel([this](int channel) { m_forceStep.toNextStep(channel); }); });
    add(
        menu, {"mnuForceStepToStep", "Force step To Step"}, [this] { onChannel(ForceStep::toChosenStep); },
        false);
    add(menu, {"mnuClCh", "&Clear channel", "edit-clear", {}, "Clear completed channel"},
        issuing(this, Command::ClearChannel));
    add(menu, {"mnuClAll", "Clear &All", "edit-clear-all", {}, "Clear all completed channels"},
        issuing(this, Command::ClearAll))
        ->setEnabled(mayClearAll());
    add(menu, {"mnuResetCh", "&Reset Channel", "process-stop", {}, "Stop and reset channel"},
        issuing(this, Command::StopAndReset));
    menu->addSeparator()->setVisible(settings().Enable_Password);
    add(menu, {"mnuLogin", "&Log in"}, SessionLogIn, settings().Enable_Password);
    add(menu, {"mnuLogout", "Log &out"}, SessionLogOut, settings().Enable_Password);
}

void MainStatus::makeToolBar()
{
    m_toolBar = addToolBar("Commands");
    m_toolBar->setObjectName("Toolbar1");
    m_toolBar->setMovable(false);
    m_toolBar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    for (const QString name : {"mnuProcedureEditor", "mnugraph", "mnuDataViewer", "", "mnuProced", "mnuSusp",
                               "mnuResu", "", "mnuClCh", "mnuClAll", "mnuResetCh", "", "MnuHlpT"}) {
        if (name.isEmpty())
            m_toolBar->addSeparator();
        else
            m_toolBar->addAction(item(name));
    }
    QLabel *system = widgets::label("SystemIDLabel", systemCaption());
    widgets::setEmphasis(*system, 20);
    widgets::setColors(*system, Qt::blue);
    system->setIndent(fontMetrics().height());
    system->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    system->setMinimumWidth(1);
    m_toolBar->addWidget(system);
}

} // namespace frontend
