/*
 * Builds the main window, a header panel above a grid, and wires its parts together. Signals from
 * the child forms and the grid come back to this object, which holds the settings they change. One
 * timer watches a load, the other calls AutoTimerTimer(). The settings are kept twice, as used and
 * as last stored, and a save is given both.
 */
#include "viewer/windows/main/mainwindow.h"

#include "formats/rootconfig.h"
#include "platform/files/paths.h"
#include "viewer/core/store.h"
#include "viewer/windows/boxes.h"
#include "viewer/windows/dialogs/checklist.h"
#include "viewer/windows/dialogs/filterform.h"
#include "viewer/windows/dialogs/findform.h"
#include "viewer/windows/dialogs/printrangeform.h"
#include "viewer/windows/dialogs/scopetraceform.h"
#include "viewer/windows/grid/recordgrid.h"
#include "viewer/windows/main/headerpanel.h"
#include "viewer/windows/main/progressform.h"
#include "widgets/program.h"

#include <QScreen>
#include <QStatusBar>
#include <QVBoxLayout>

namespace viewer {

using namespace widgets;

namespace {

constexpr QSize firstSize(1108, 585);
constexpr int widestFilterPanel = 250;

} // namespace

// m_system and m_settings are declared before the labels and forms, so they are already read when
// the filter label and the filter form take values from them. The menus come after the grid
// because makeOtherMenus() adds an action to its view.
TDataScope2Form::TDataScope2Form()
    : m_panel(new HeaderPanel),
      m_grid(new RecordGrid),
      m_filePanel(label("FilePanel", "File Name:")),
      m_filterPanel(label("FilterPanel", m_settings.Filters.statusText())),
      m_activePanel(label("ActivePanel", "Test is NOT Active")),
      m_totalPanel(label("TotalPanel", "Total Record: 0")),
      m_progress(new TProgressForm(this)),
      m_checkList(new TUnitTestForm(this)),
      m_filterForm(new TFilterForm(m_settings.Filters, m_system.VDFolder + "\\Filter", this)),
      m_findForm(new TFindRecForm(this)),
      m_scopeTraceForm(new TScopeTraceForm(this)),
      m_printRangeForm(new TPrintRangeForm(this))
{
    setObjectName("DataScope2Form");
    setWindowTitle("Data Scope 2");
    setCentralWidget(column({m_panel, m_grid}));
    static_cast<QBoxLayout *>(centralWidget()->layout())->setStretchFactor(m_grid, 1);
    m_filePanel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_filterPanel->setMaximumWidth(widestFilterPanel);
    for (QLabel *panel : {m_filePanel, m_filterPanel, m_activePanel, m_totalPanel}) {
        panel->setContentsMargins(fontMetrics().averageCharWidth(), 0, fontMetrics().averageCharWidth(), 0);
        // The comparison serves as the stretch: 1 for the file panel, which takes the spare width,
        // and 0 for the others.
        statusBar()->addPermanentWidget(panel, panel == m_filePanel);
    }
    makeFileMenu();
    makeDataMenu();
    makeOtherMenus();
    resize(firstSize);
    m_grid->view().setFocus();

    m_loadWatch.callOnTimeout(this, &TDataScope2Form::watchLoad);
    AutoTimer.setObjectName("AutoTimer");
    AutoTimer.callOnTimeout(this, &TDataScope2Form::AutoTimerTimer);
    connect(m_checkList, &TUnitTestForm::rowChosen, m_grid, &RecordGrid::jumpTo);
    connect(
        m_panel, &HeaderPanel::detailsAsked, this,
        [this] {
            if (m_header && LocateDataFile())
                tell(detailsOf(formats::TReadDataFile(FileName)));
        },
        Qt::QueuedConnection);
    connect(m_grid, &RecordGrid::columnDragged, this, [this](const GridColumn &dragged, int width) {
        // If the entry's heading is no longer that of the dragged column, the width is dropped.
        if (TOptionalDataSettings &owner = m_settings.OptionalDataSettings[dragged.entry];
            owner.Heading == dragged.heading)
            owner.Width = width;
    });
}

void TDataScope2Form::start(const QString &path)
{
    // With 1920 by 1040 available from (0, 0) and a window of 1108 by 585, the centres (959, 519)
    // and (553, 292) put the corner at (406, 227).
    move(screen()->availableGeometry().center() - rect().center());
    show();
    // Runs from the event loop, so that the window is shown before the open dialog or a load
    // begins.
    QTimer::singleShot(0, this, [this, path] { path.isEmpty() ? Open1Click() : OpenFile(path); });
}

void TDataScope2Form::closeEvent(QCloseEvent *)
{
    AutoTimer.stop();
    m_loadWatch.stop();
    m_loads.cancel();
    m_progress->hide();
    m_checkList->hide();
}

void TDataScope2Form::UpdateStatusBar()
{
    setWindowTitle("Data Scope 2 - " + platform::fileNameOf(FileName));
    m_filePanel->setText(FileName);
    m_activePanel->setText(isInActiveFolder(FileName) ? "Test is Active" : "Test is NOT Active");
    m_totalPanel->setText(QString("Total Records: %1").arg(m_grid->grid() ? m_grid->grid()->rows.size() : 0));
}

void TDataScope2Form::saveSettings()
{
    // The stored copy follows only after a successful save, so a failed one still counts as a
    // difference the next time.
    if (orComplain(SetIni(m_system, m_settings, m_storedSettings)))
        m_storedSettings = m_settings;
}

void TDataScope2Form::Help2Click()
{
    showHelp(formats::helpFile(),
             "Sorry the program can not find file \"Trevik.chm\" at location " + m_system.settingsFolder());
}

} // namespace viewer
