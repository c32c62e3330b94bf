#pragma once

#include "formats/datafile/headerdata.h"
#include "viewer/core/loading/loadthread.h"
#include "viewer/core/settings/settingsfile.h"
#include "viewer/core/store.h"

#include <QElapsedTimer>
#include <QMainWindow>
#include <QTimer>

class QLabel;

namespace viewer {

class HeaderPanel;
class RecordGrid;
class TFilterForm;
class TFindRecForm;
class TPrintRangeForm;
class TProgressForm;
class TScopeTraceForm;
class TUnitTestForm;

// Holds the user's choices and the open file's name. A command changes them and asks for a load.
class TDataScope2Form : public QMainWindow
{
    Q_OBJECT

public:
    TDataScope2Form();

    // Shows the window, and then the file, or without one the open dialog.
    void start(const QString &path);
    void OpenFile(const QString &path);
    bool isLoading() const { return m_loads.isBusy(); }

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    struct Load {
        bool opens = false; // the rows are shown as they come
        bool keepsPlace = true;
        bool selectsLastRow = false;
        bool tellsFindings = true;
        bool isAutomatic = false; // tells of the same failure only once
    };

    // mainwindow.cpp
    void UpdateStatusBar();
    void saveSettings();
    void Help2Click();

    // menus.cpp
    void makeFileMenu();
    void makeSortMenu(QMenu *parent, FolderKind kind);
    void makeDataMenu();
    void makeChangeMenu(QMenu *parent, Direction direction);
    void makeReviewMenu(QMenu *parent, const QString &quantity, Review ToleranceChoice::*review);
    void makeOtherMenus();

    // loading.cpp
    void showFile(const QString &path, bool hidesColumns);
    bool ShowFileHeader(bool isAutomatic = false);
    bool LocateDataFile(bool isAutomatic = false);
    void tellFailure(const QString &sentence, bool isAutomatic);
    void reload(const Load &load);
    GridPtr catchUp(const Load &load);
    void startLoad(const Load &load);
    void watchLoad();
    GridPtr endLoad(const Result<GridPtr> &outcome);
    void tellFindings(const Grid &grid);
    void showGrid(GridPtr grid);
    HeaderTexts headerTexts() const;

    // filecommands.cpp
    void Open1Click();
    void stepThroughFolder(Direction direction);
    void AutoRefresh1Click();
    void AutoTimerTimer();
    void Searchfiles1Click();
    void SaveAs1Click();
    void SetupPrinter1Click();
    void print(bool preview);
    QString askPrintRange();

    // datacommands.cpp
    void mnuFilterClick();
    void mnuFindClick();
    void findNext();
    void goToChange(int entry, const QString &nameInOptions, Direction direction);
    void goToMissingBlock(Direction direction);
    void mnuOptionsClick();
    void mnuSTOptionsClick();
    void mnuEditMassAreaVolume1Click();
    void pickProcedure(const QString &path);
    void showProcedureOfRow();

    const TSystemSettings m_system = findInstallation();
    Settings m_settings = GetIni(m_system), m_storedSettings = m_settings;
    QString FileName;
    std::optional<formats::THeaderData> m_header; // nothing while the file is none that can be shown
    CellSize m_size{};
    FolderFileList m_folder;
    ToleranceChoice m_tolerances;
    std::optional<RecordRange> m_scopeTraces;
    QString m_toldFailure;                     // of the last load
    bool STAmlpRmd = false, STShowRmd = false; // the user was told why there is no scope trace
    Search m_search;
    qsizetype FoundValueRow = -1; // behind which a search goes on
    int SelStep = 0;
    int AutoRefInt = 0; // s
    bool m_printerWasSetUp = false;

    LoadThread m_loads;
    Load m_load;
    QElapsedTimer m_loadTime;
    QTimer m_loadWatch, AutoTimer{this};

    HeaderPanel *m_panel;
    RecordGrid *m_grid;
    QLabel *m_filePanel, *m_filterPanel, *m_activePanel, *m_totalPanel;
    QAction *AutoRefresh1 = nullptr, *mnuFindAgain = nullptr, *mnuSTOptions = nullptr, *Next1 = nullptr,
            *Prior1 = nullptr;
    // These keep their entries from one opening to the next.
    TProgressForm *m_progress;
    TUnitTestForm *m_checkList;
    TFilterForm *m_filterForm;
    TFindRecForm *m_findForm;
    TScopeTraceForm *m_scopeTraceForm;
    TPrintRangeForm *m_printRangeForm;
};

} // namespace viewer
