#pragma once

#include "datamgmt/core/files/chartfile.h"
#include "datamgmt/core/settings/generalsettings.h"

#include <memory>

class QAction;

namespace printing {
class TPrinter;
}

namespace datamgmt {

// The main window's commands, which stand in the menus of every child window.
enum class ShellCommand {
    New,
    OpenChart,
    OpenTemplate,
    RefreshAll,
    RestoreDefaultTemplate,
    PrintCustomReport,
    BrowseFilter,
    NextFile,
    PriorFile,
    SearchPaths,
    SaveAll,
    SaveAllTemplate,
    SaveAllDefaultTemplate,
    PrinterSetup,
    PrintAll,
    PrintPreview,
    BatchPrint,
    Exit,
    About,
    Count,
};

// What is done once all data files are read, and the note that it waits.
struct WaitingCall {
    std::function<void()> call;
    std::shared_ptr<void> note;
};

// What a child window may ask of the main window.
class Shell
{
public:
    virtual ~Shell() = default;

    TGeneralSettings GeneralSettings;
    void storeSettings(); // and tells of a failure

    // The program's printer. It begins with the orientation of the last session.
    printing::TPrinter &printer();
    void storePrinterSettings();

    QStringList SelectFiles;  // that "Select file(s)" copied, for "Add selection"
    bool UnSavedData = false; // some window holds changes that are in no chart file
    bool glbBrowse = false;   // a browse filter is in force

    virtual QAction *command(ShellCommand command) = 0;
    virtual void showReadOut(const QString &text) = 0; // in the status bar
    // Says beside it that this command waits for data files, as long as the note is kept.
    virtual std::shared_ptr<void> noteWaiting(const QString &command) = 0;
    virtual void refreshAll(bool isAutomatic = false) = 0;
    virtual QSize clientSize() const = 0; // the room of the child windows
    virtual int childCount() const = 0;

    // The folder of a file that the user chose, as the new default if he wants it.
    void offerDataPath(const QString &chosenFile);
    void offerChartsPath(const QString &chosenFile);
    // Asks for the name. Nothing when it is cancelled, or would replace a data file.
    std::optional<QString> askChartName(SaveMode mode);
    // Where the default template goes. Nothing when the present one shall stay.
    std::optional<QString> askDefaultTemplate();

private:
    bool m_hasSetUpPrinter = false;
};

} // namespace datamgmt
