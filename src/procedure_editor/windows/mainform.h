/*
 * Declares the main window, which keeps the procedure windows in one QMdiArea. The actions made by
 * the menu methods call the handlers for opening, saving, printing and closing, and
 * ToggleMenuItems and RefreshRecentFilesMenu bring those actions up to date afterwards.
 */
#pragma once

#include "platform/processes/programversion.h"
#include "procedure_editor/editing/copiedcells.h"

#include <QMainWindow>

class QLabel;
class QMdiArea;

namespace widgets {
struct ActionLook;
}

namespace editor {

class TChild;

class TMainForm : public QMainWindow
{
    Q_OBJECT

public:
    explicit TMainForm(platform::ProgramVersion version);
    ~TMainForm() override;

    // A procedure to open, or the word that turns the production lock on.
    void takeArgument(const QString &argument);
    void OpenProcFile(const QString &FileName);

    TChild *activeChild() const;
    QList<TChild *> childWindows() const;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    // mainmenu.cpp
    void makeFileMenu();
    void makeEditMenu();
    void makeOtherMenus();
    void makeToolBar();
    QAction *command(QMenu *menu, const widgets::ActionLook &look, std::function<void()> triggered);
    QAction *childCommand(QMenu *menu, const widgets::ActionLook &look,
                          std::function<void(TChild &)> triggered);
    void RefreshRecentFilesMenu();
    void ToggleMenuItems();
    void tile(Qt::Orientation orientation);
    void cascade();
    QRect cascadePlace(int place) const;

    void NewChild(Procedure procedure);
    void open();
    void SaveProcedure(TChild &child, bool PromptToSave);
    void SaveAll();
    void saveChanged();
    QList<TChild *> changedChildren() const;
    bool mayClose(TChild &child);
    void deleteProcedures();
    void print(TChild &child, bool ShowPreview);
    void changeSettings();

    platform::ProgramVersion m_version;
    // One for all windows, so that cells copied in one procedure can be pasted into another.
    CopiedCells m_copied;
    QMdiArea *m_area;
    // Indexed by the panel number of TChild::statusChanged.
    QList<QLabel *> m_panels;
    QAction *m_endOfRecentFiles;
    // The position in m_recentFiles is the index in LastUsedFile. The commands in
    // m_formationCommands are in m_childCommands as well.
    QList<QAction *> m_recentFiles, m_childCommands, m_formationCommands;
    QAction *m_saveAll, *m_cut, *m_copy, *m_paste;
};

} // namespace editor
