/*
 * Builds the menus that a child window offers to the main window. addMenu and addItem are the
 * building blocks, and m_menuBar collects the top-level actions in the order in which the make and
 * add methods are called. Items of the window call its own methods, while the shell's commands are
 * put in as the very actions that the shell holds. Kinds of windows insert their items through
 * functions that are called at fixed points.
 */
#include "datamgmt/frame/childwindow.h"
#include "formats/rootconfig.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QMenu>

namespace datamgmt {

QMenu *ChildWindow::addMenu(const QString &name, const QString &caption)
{
    auto *menu = new QMenu(caption, this);
    menu->setObjectName(name);
    // The bar shows the menus in the order of these calls, so a derived class decides it by the
    // order in which it makes them.
    m_menuBar << menu->menuAction();
    return menu;
}

QAction *ChildWindow::addItem(QMenu *menu, const QString &name, const QString &caption,
                              std::function<void()> chosen, const char *keys)
{
    QAction *item = widgets::action(this, {.name = name, .caption = caption, .keys = QKeySequence(keys)},
                                    std::move(chosen));
    // QMenu doesn't take ownership of an action added like this, so the item isn't deleted with
    // the menu.
    menu->addAction(item);
    return item;
}

void ChildWindow::makeFileMenu(const FileMenuItems &own)
{
    QMenu *menu = addMenu("File1", "&File");
    const auto add = [&](std::initializer_list<ShellCommand> commands) {
        // The shell's action itself is added, not a copy, so its enabled state and shortcut are
        // the same wherever it appears.
        for (const ShellCommand command : commands)
            menu->addAction(m_shell.command(command));
    };
    const auto addOwn = [&](const std::function<void(QMenu *)> &items) {
        if (items)
            items(menu);
    };
    using enum ShellCommand;
    add({New, OpenChart, OpenTemplate});
    addItem(
        menu, "Addfile1", "&Add file(s)", [this] { AddFiles(); }, "Ctrl+A");
    add({RefreshAll});
    // Kept in a member, because AutoRefresh1Click has to correct the mark after the click has
    // toggled it.
    m_autoRefresh = addItem(menu, "AutoRefresh1", own.autoRefreshCaption, [this] { AutoRefresh1Click(); });
    m_autoRefresh->setCheckable(true);
    m_autoRefresh->setToolTip("Set time intervals to auto refresh the chart.");
    addOwn(own.afterAutoRefresh);
    add({RestoreDefaultTemplate, PrintCustomReport});
    menu->addSeparator();
    add({BrowseFilter});
    // These two go through stepThroughFiles and not straight to the shell's commands, so that
    // choosing them without a browse filter explains what is needed. They stay enabled, unlike the
    // pair in the menu bar.
    addItem(menu, "Nextfile1", "Next file            Ctrl ->", [this] { stepThroughFiles(NextFile); });
    addItem(menu, "Priorfile1", "Prior file            Ctrl <-", [this] { stepThroughFiles(PriorFile); });
    add({SearchPaths});
    menu->addSeparator();
    addItem(menu, "Savethischart1", "Save this chart", [this] { saveThis(SaveMode::Chart); });
    add({SaveAll});
    addItem(menu, "Savethischartastemplate1", "Save this chart as template",
            [this] { saveThis(SaveMode::Template); });
    add({SaveAllTemplate});
    addItem(menu, "SavethischartasDefaulttemplate1", "Save this chart as Default template",
            [this] { saveThisAsDefaultTemplate(); });
    add({SaveAllDefaultTemplate});
    addOwn(own.afterSaving);
    menu->addSeparator();
    addItem(menu, "Selectfiles1", "Select file(s)", [this] { Selectfiles1Click(); });
    addItem(menu, "Addselection1", "Add selection", [this] { Addselection1Click(); });
    menu->addSeparator();
    add({PrinterSetup, PrintAll, PrintPreview});
    addOwn(own.afterPreview);
    add({BatchPrint});
    menu->addSeparator();
    add({Exit});
}

// Puts both actions straight into the bar, without a menu. Call it once: the whole list is
// appended, so a second call would show the first pair again.
void ChildWindow::addNextAndPrior()
{
    const auto step = [this](const QString &name, const QString &caption, ShellCommand command) {
        QAction *item = widgets::action(this, {.name = name, .caption = caption},
                                        [this, command] { stepThroughFiles(command); });
        item->setToolTip("Please choose a browse filter under File first.");
        m_nextAndPrior << item;
    };
    step("Next1", "&Next", ShellCommand::NextFile);
    step("Prior1", "&Prior", ShellCommand::PriorFile);
    m_menuBar << m_nextAndPrior;
    // Sets the state for the filter in force now. After a later change of the filter
    // enableNextAndPrior has to be called again.
    enableNextAndPrior();
}

void ChildWindow::enableNextAndPrior()
{
    for (QAction *item : std::as_const(m_nextAndPrior))
        item->setEnabled(m_shell.glbBrowse);
}

void ChildWindow::makeHelpMenu()
{
    QMenu *menu = addMenu("Help1", "&Help");
    // The help file is looked up when the item is chosen, not when the menu is built.
    addItem(menu, "Help2", "&Help", [] {
        widgets::showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory.");
    });
    menu->addSeparator();
    menu->addAction(m_shell.command(ShellCommand::About));
}

} // namespace datamgmt
