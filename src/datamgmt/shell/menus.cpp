#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/catalogue/customreports.h"
#include "datamgmt/shell/mainwindow.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QMdiSubWindow>
#include <QMenuBar>
#include <QShortcut>

namespace datamgmt {

void TMainForm::makeCommands()
{
    using enum ShellCommand;
    const auto make = [this](ShellCommand command, const QString &name, const QString &caption,
                             std::function<void()> chosen, const char *keys = "") {
        m_commands[size_t(command)] = widgets::action(
            this, {.name = name, .caption = caption, .keys = QKeySequence(keys)}, std::move(chosen));
    };
    make(
        New, "New1", "&New Chart", [this] { New1Click(); }, "Ctrl+N");
    make(
        OpenChart, "OpenChart1", "Open &Chart", [this] { OpenChart1Click(); }, "Ctrl+O");
    make(
        OpenTemplate, "OpenTemplate1", "Open &Template", [this] { OpenTemplate1Click(); }, "Ctrl+T");
    make(
        RefreshAll, "Refresh1", "Refre&sh", [this] { refreshAll(); }, "F5");
    make(RestoreDefaultTemplate, "RestoreDefaultTemplate1", "Restore Default Template",
         [this] { RestoreDefaultTemplate1Click(); });
    make(PrintCustomReport, "PrintCustomReport1", "Print Custom Report",
         [this] { printCustomReport(*this, this); });
    make(BrowseFilter, "Browsefile1", "Browse filter", [this] { Browsefile1Click(); });
    make(NextFile, "NextfileCtrl1", "Next file            Ctrl ->", [this] { BrowseFile(true); });
    make(PriorFile, "PriorfileCtrl1", "Prior file            Ctrl <-", [this] { BrowseFile(false); });
    make(SearchPaths, "SearchPaths1", "Search Paths", [this] { SearchPaths1Click(); });
    make(SaveAll, "Saveallcharts1", "Save all charts", [this] { TMainForm::SaveAll(SaveMode::Chart); });
    make(SaveAllTemplate, "Saveallchartsastemplate1", "Save all charts as template",
         [this] { TMainForm::SaveAll(SaveMode::Template); });
    make(SaveAllDefaultTemplate, "SaveallchartasDefaulttemplate1", "Save all chart as Default template",
         [this] { TMainForm::SaveAllDefaultTemplate(); });
    make(PrinterSetup, "PrinterSetup1", "Printer &Setup", [this] { PrinterSetup1Click(); });
    make(
        PrintAll, "Print1", "&Print All", [this] { Print1Click(); }, "Ctrl+P");
    make(PrintPreview, "PrintAllPreview1", "Print All P&review", [this] { PrintPreView(); });
    make(BatchPrint, "Bulkprint1", "Batch Print", [this] { Bulkprint1Click(); });
    make(Exit, "FileExit1", "E&xit", [this] { close(); });
    make(About, "About1", "&About", [] { tell("KVEL client " + QApplication::applicationVersion()); });

    for (const auto &[keys, which] : {std::pair("Ctrl+Right", NextFile),
                                      {"Ctrl+Down", NextFile},
                                      {"Ctrl+Left", PriorFile},
                                      {"Ctrl+Up", PriorFile}})
        connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, command(which),
                &QAction::trigger);
}

void TMainForm::makeMenus()
{
    using enum ShellCommand;
    const auto make = [this](const QString &name, const QString &caption,
                             std::initializer_list<ShellCommand> commands) {
        auto *menu = new QMenu(caption, this);
        menu->setObjectName(name);
        for (const ShellCommand command : commands)
            menu->addAction(m_commands[size_t(command)]);
        return menu;
    };
    m_fileMenu = make("File1", "&File",
                      {New, OpenChart, OpenTemplate, RestoreDefaultTemplate, PrintCustomReport, BrowseFilter,
                       NextFile, PriorFile, SearchPaths, PrinterSetup, BatchPrint, Exit});
    m_helpMenu = make("Help1", "&Help", {About});
    makeWindowMenu();
}

void TMainForm::makeWindowMenu()
{
    m_windowMenu = new QMenu("&Window", this);
    m_windowMenu->setObjectName("Window1");
    connect(m_windowMenu, &QMenu::aboutToShow, this, [this] {
        m_windowMenu->clear();
        const auto add = [this](const QString &name, const QString &caption, std::function<void()> chosen) {
            QAction *item =
                widgets::action(m_windowMenu, {.name = name, .caption = caption}, std::move(chosen));
            m_windowMenu->addAction(item);
            return item;
        };
        add("WindowCascade1", "&Cascade", [this] { cascadeWindows(); });
        add("WindowTile1", "&Tile", [this] { m_area->tileSubWindows(); });
        m_windowMenu->addSeparator();
        for (QMdiSubWindow *frame : m_area->subWindowList()) {
            QAction *item = add(QString(), frame->windowTitle().replace(u'&', "&&"),
                                [this, frame] { m_area->setActiveSubWindow(frame); });
            item->setCheckable(true);
            item->setChecked(frame == m_area->currentSubWindow());
        }
    });
}

void TMainForm::showMenusOfActiveWindow()
{
    const QMdiSubWindow *frame = m_area->currentSubWindow();
    auto *child = frame ? qobject_cast<ChildWindow *>(frame->widget()) : nullptr;
    menuBar()->clear();
    m_readOut->clear();
    if (child) {
        child->enableNextAndPrior();
        menuBar()->addActions(child->menuBar());
        menuBar()->insertMenu(child->menuBar().last(), m_windowMenu);
        return;
    }
    for (QMenu *menu : {m_fileMenu, m_windowMenu, m_helpMenu})
        menuBar()->addMenu(menu);
}

} // namespace datamgmt
