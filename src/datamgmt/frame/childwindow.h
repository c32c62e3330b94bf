#pragma once

#include "datamgmt/frame/shell.h"
#include "platform/time/moment.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QMdiSubWindow;
class QMenu;
class QPainter;

namespace formats {
class TReadDataFile;
}

namespace datamgmt {

struct FileOrder;

// What the opening of a chart file or template found wrong; the user is told once, when all is open.
struct OpeningReport {
    QStringList missingFiles;    // without folders
    QStringList unreadableFiles; // a sentence for each
    QStringList badLines;        // "line 12: Y1Min"
    QStringList movedFiles;      // found in a sub-folder
    QStringList otherTests;      // of the same name as the one that was saved
    QStringList doubtfulTests;   // found elsewhere, and the chart doesn't say which test it was
};

// A window in the main window: a chart or a table of several data files, with a section of its own in the
// chart files. The main window offers the menus of the active one in place of its own.
class ChildWindow : public QWidget
{
    Q_OBJECT

public:
    // `kind` heads the section in a chart file.
    ChildWindow(Shell &shell, const QString &kind, const QString &caption);

    const QString kind;
    bool LocalUnsaved = false;
    void setUnsaved(); // also tells the main window

    QList<QAction *> menuBar() const { return m_menuBar; }
    void enableNextAndPrior(); // by whether a browse filter is in force
    // The place in the main window; while it is minimised or maximised, the one that it had before.
    QRect place() const { return m_place; }
    bool isMinimised() const;
    void showFileName(const QString &chartFile, bool isOpened = false); // in the caption

    // What the main window asks of its child windows.
    void addEach(const QStringList &paths); // tells of all that can't be read at once
    void AddFiles();                        // asks for them
    // Fails with a sentence for the operator, and then changes nothing.
    virtual Result<void> AddFile(const QString &path) = 0;
    // One with the settings that a new file gets, in a window that only writes the default template.
    virtual void addStandardFile() = 0;
    virtual QStringList fileNames() const = 0;
    // Where that data file is now: the tester moves it. A failure names it.
    virtual Result<QString> locateFile(int index) = 0;
    // Reads the files again. An automatic refresh shows no box that waits for an answer.
    virtual void refresh(bool isAutomatic = false) = 0;
    // While files still load. Whoever prints, exports or draws a window waits for whenComplete, and says what
    // waits: "Printing".
    virtual bool isLoading() const = 0;
    void whenComplete(const QString &command, std::function<void()> call);
    // A placing or drag is under way; automatic refreshes wait.
    virtual bool isPlacing() const { return false; }
    // Into `target` of a page or picture.
    virtual void paint(QPainter &painter, const QRect &target, QSize page) = 0;
    // The page is the main window's room: the window is drawn where it stands there.
    void paintOnPage(QPainter &painter, QSize page);

    // Its section in a chart file. `templateName` is the data file that takes the place of "TEMPLATE".
    QStringList section(SaveMode mode, int number) const;
    void tellWhatATemplateKeeps() const; // when that isn't all
    void open(const Section &section, SaveMode mode, const QString &templateName, OpeningReport &report);

    // For the groups of commands that make up the menus.
    QMenu *addMenu(const QString &name, const QString &caption);
    QAction *addItem(QMenu *menu, const QString &name, const QString &caption, std::function<void()> chosen,
                     const char *keys = "");
    std::optional<int> pickFile(const QString &caption); // the index of one of the data files
    Shell &shell() const { return m_shell; }

Q_SIGNALS:
    void completed(); // no file loads any more

protected:
    virtual QString openedCaption() const { return m_caption; } // before the name of a chart file just opened
    virtual void writeSection(SectionWriter &writer, SaveMode mode) const = 0;
    virtual void readSection(const Section &section, SaveMode mode, const QString &templateName,
                             OpeningReport &report) = 0;
    // For readSection: adds a data file from where it is now. False when it can't be found or opened.
    struct SavedFile {
        QString path;
        std::optional<platform::DateTime> start; // older charts don't know it
        bool isForTemplate = false;              // the user has just chosen it
    };
    bool addFileOfSection(const SavedFile &saved, OpeningReport &report);
    virtual platform::DateTime startOfLastFile() const = 0;
    // For AddFile. Tells the operator when a damaged file is read all the same.
    static Result<void> checkOpened(formats::TReadDataFile &reader, const QString &path);
    // Where the tester has a test's data file now. The start time, or 0 where none is known, tells the test
    // from another one of the same name. On any thread.
    static Result<QString> locateTest(const QString &path, platform::DateTime StartDateTime);
    virtual void sortFiles(const FileOrder &order) = 0;
    virtual void showProcedures(const QString &path); // of a data file: the user picks one

    // "&File" with what every kind of window has. A kind adds its own items at three places.
    struct FileMenuItems {
        std::function<void(QMenu *)> afterAutoRefresh, afterSaving, afterPreview;
        QString autoRefreshCaption = "Auto Refresh";
    };
    void makeFileMenu(const FileMenuItems &own);
    // To "&Options": what can be done with the data files. A kind adds its own items at two places.
    struct FileItems {
        std::function<void(QMenu *)> afterSorting, afterDataScope;
    };
    void addFileItems(QMenu *menu, const FileItems &own);
    void addNextAndPrior(); // to the menu bar
    void makeHelpMenu();

    void loadingEnded(); // a derived class says so once isLoading() is false again

    bool event(QEvent *event) override;
    bool eventFilter(QObject *frame, QEvent *event) override;

private:
    // childwindow.cpp
    void AutoRefresh1Click();
    void Timer1Timer();
    void stepThroughFiles(ShellCommand command);

    // saving.cpp
    void saveThis(SaveMode mode);
    void saveThisAsDefaultTemplate();
    bool saveTo(const QString &path, SaveMode mode);

    // files.cpp
    void Selectfiles1Click();
    void Addselection1Click();
    void Sortfiles1Click();
    void ShowTestProcedure1Click();
    void DataScopefromFile1Click();

    Shell &m_shell;
    const QString m_caption;
    QRect m_place;
    QList<QAction *> m_menuBar, m_nextAndPrior;
    QAction *m_autoRefresh = nullptr;
    QTimer Timer1;
    int AutoRefInt = 0; // s
    std::vector<WaitingCall> m_whenComplete;
};

} // namespace datamgmt
