#pragma once

#include "datamgmt/frame/childwindow.h"

#include <QMainWindow>
#include <QMdiArea>

class QLabel;

namespace datamgmt {

// A kind of child window, as the program knows it: its place in the list of chart types, the name that heads
// its sections in chart files, and how it is made.
struct WindowKind {
    QString typeName;
    QString sectionName;
    std::function<ChildWindow *(Shell &)> make;
};

// The client's main window: the child windows, and every command that concerns all of them.
class TMainForm : public QMainWindow, public Shell
{
    Q_OBJECT

public:
    explicit TMainForm(std::vector<WindowKind> kinds);
    ~TMainForm() override;

    // The start arguments: a data file, a template, both or neither.
    void start(const QStringList &arguments);

    QAction *command(ShellCommand command) override { return m_commands[size_t(command)]; }
    void showReadOut(const QString &text) override;
    std::shared_ptr<void> noteWaiting(const QString &command) override;
    void refreshAll(bool isAutomatic = false) override;
    QSize clientSize() const override { return m_area->viewport()->size(); }
    int childCount() const override { return int(childWindows().size()); }

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    // mainwindow.cpp
    ChildWindow *addWindow(const WindowKind &kind);
    void placeInCascade(QMdiSubWindow *frame, int place);
    void cascadeWindows();
    QList<ChildWindow *>
    childWindows(QMdiArea::WindowOrder order = QMdiArea::StackingOrder) const; // back to front
    void closeChildWindows();
    bool isLoading() const;
    void whenAllComplete(const QString &command,
                         std::function<void()> call); // also if a window closes meanwhile
    void callWhenAllComplete();
    void New1Click();
    std::vector<WindowKind>::const_iterator askKind(); // the end: none
    void SearchPaths1Click();

    // menus.cpp
    void makeCommands();
    void makeMenus();
    void makeWindowMenu();
    void showMenusOfActiveWindow();

    // opening.cpp
    void OpenChart1Click();
    void OpenTemplate1Click();
    QStringList chooseDataFiles();
    void OpenTemplate(const QString &path, const QStringList &dataFiles);
    // What was wrong, for tellFindings. In place of all charts: these close once the file is read.
    std::optional<OpeningReport> openSections(const QString &path, SaveMode mode,
                                              const QStringList &dataFiles, bool inPlaceOfAll = false);
    static void tellFindings(const OpeningReport &report);

    // browsing.cpp
    void Browsefile1Click();
    void BrowseFile(bool next);
    void browseTo(const QString &dataFile);
    void Bulkprint1Click();
    void printNextOfBatch();

    // saving.cpp
    bool saveAllTo(const QString &path, SaveMode mode);
    void SaveAll(SaveMode mode);
    void SaveAllDefaultTemplate();
    const WindowKind &standardKind() const; // of the default template
    void RestoreDefaultTemplate1Click();

    // printing.cpp
    void PrinterSetup1Click();
    void Print1Click();
    bool PrintAll(const QString &title = {}); // false when nothing was printed
    void PrintPreView();
    void paintAll(QPainter &painter, QSize page);

    const std::vector<WindowKind> m_kinds;
    std::array<QAction *, size_t(ShellCommand::Count)> m_commands{};
    QMdiArea *m_area;
    QMenu *m_fileMenu = nullptr, *m_windowMenu = nullptr, *m_helpMenu = nullptr; // without a child window
    QLabel *m_readOut, *m_waitingNote;
    QStringList m_waiting; // the notes
    std::vector<WaitingCall> m_whenAllComplete;
    struct Batch {
        QString Template;
        QStringList filesLeft;
        OpeningReport findings;
    };
    std::optional<Batch> m_batch; // while it prints
};

} // namespace datamgmt
