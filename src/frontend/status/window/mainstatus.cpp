/*
 * Puts the main window together, decides which of its pages is seen and leads each wish to close
 * it into the shutdown. m_pages holds the status page, a blank page and, during maintenance, a
 * Checkout; showPage switches between them and keeps menus and tool bar in step. Within the status
 * page only the tab in front is refreshed, while the chart has its own update. A close is refused
 * until the main loop has ended, and is passed on to the shutdown or to the maintenance page
 * instead.
 */
#include "frontend/status/window/mainstatus.h"

#include "frontend/maintenance/menu/checkout.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/status/channels/channelgrid.h"
#include "frontend/status/channels/selection.h"
#include "frontend/status/chart/chartview.h"
#include "frontend/status/detailed/detailedview.h"
#include "frontend/status/intermediate/intermediateview.h"
#include "frontend/status/quick/quickview.h"
#include "frontend/status/service/servicepanel.h"
#include "frontend/status/shutdown/stopsweep.h"
#include "frontend/status/timers/steps.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "widgets/windows/firstsize.h"
#include "widgets/windows/logout.h"

#include <QMenuBar>
#include <QStackedWidget>
#include <QToolBar>

namespace frontend {
namespace {

// Behind an alarm that fills the screen.
bool waitsForPower()
{
    return platform::InstanceLock::isHeld("TPowerFailForm");
}

} // namespace

// The two callbacks use m_infoPanel, which is declared after m_shutdown and so isn't set yet while
// that is constructed. They may be called only later.
MainStatus::MainStatus()
    : m_shutdown({.showWaiting = [this](int pass, int passes) { m_infoPanel->showWaiting(pass, passes); },
                  .endWaiting = [this] { m_infoPanel->endWaiting(); }}),
      m_pages(new QStackedWidget),
      m_blankPage(new QWidget),
      m_tabs(new QTabWidget),
      m_detailed(new DetailedView(m_channels)),
      m_intermediate(new IntermediateView(m_channels)),
      m_grid(new ChannelGrid(m_channels)),
      m_chart(new ChartView),
      m_quick(new QuickView(m_channels)),
      m_infoPanel(new InfoPanel(settings().SystemType == 1))
{
    constexpr int remoteShutdownDelayMs = 500;
    setObjectName("MainStatus");
    setContextMenuPolicy(Qt::NoContextMenu); // it would offer to hide the tool bar
    // Menus come first, because connectViews and selectTab reach handlers that look up their items
    // by name.
    makeMenus();
    makeToolBar();
    m_statusPage = makeStatusPage();
    m_blankPage->setBackgroundRole(QPalette::Dark);
    m_blankPage->setAutoFillBackground(true);
    m_pages->addWidget(m_statusPage);
    m_pages->addWidget(m_blankPage);
    setCentralWidget(m_pages);
    widgets::giveFirstSize(*this, {1280, 800});

    // Only after the tabs have been added: the first addTab already emits currentChanged, and
    // TabStrip1_Click would run before m_statusPage is set.
    connectViews();
    // Moves from the first tab to Normal and thereby runs TabStrip1_Click once, which brings the
    // menu items into line with the tab.
    selectTab(Normal);
    // After selectTab, whose handler has just disabled this item. The setting holds until the next
    // change of tab.
    item("mnuJump")->setEnabled(settings().Advanced_Start_Screen != 0);
    widgets::previewKeys(*this, [this](const QKeyEvent &key) { return Form_KeyDown(key); });
    hearCodes();

    m_remoteShutdown.setSingleShot(true);
    m_remoteShutdown.setInterval(remoteShutdownDelayMs);
    m_remoteShutdown.callOnTimeout([this] { m_shutdown.shutDownUnattended(); });
    // The formation shell answers for its tester.
    widgets::answerLogouts(
        *this, [] { return waitsForPower() || !dll::IsShellRunning(); },
        [this] { answerLogout(); });
    // Last, so that whoever asks for the main window finds a complete one.
    setMainWindow(this);
}

MainStatus::~MainStatus()
{
    setMainWindow(nullptr);
    // Tabs that go away change the current index, and TabStrip1_Click would then work on views
    // that are being deleted.
    m_tabs->disconnect(this);
    // Left to Qt, the children would go in the base class destructor, when m_channels is already
    // destroyed.
    delete m_pages; // before the model that its views show
}

QWidget *MainStatus::makeStatusPage()
{
    m_tabs->setObjectName("TabStrip1");
    m_tabs->addTab(m_detailed, "Detailed");
    m_tabs->addTab(m_intermediate, "Intermediate");
    m_tabs->addTab(m_grid, "Normal");
    m_tabs->addTab(m_chart, "Chart");
    m_tabs->addTab(m_quick, "Quick");

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    // Some styles give no spacing, or a negative one. Then a quarter of the line height serves: 16
    // pixels give a margin of 4.
    const int margin = layout->spacing() > 0 ? layout->spacing() : fontMetrics().height() / 4;
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->addWidget(m_tabs, 1);
    layout->addWidget(m_infoPanel);
    // Without the switch m_service stays null, which is why autoDisplayChanged checks it.
    if (state().debugSwitches.ShowDebugButtons != 0)
        layout->addWidget(m_service = new ServicePanel);
    return page;
}

void MainStatus::connectViews()
{
    for (ChannelTable *table : std::initializer_list<ChannelTable *>{m_grid, m_intermediate}) {
        connect(table, &ChannelTable::channelDoubleClicked, this, &MainStatus::showDetails);
        connect(table, &ChannelTable::menuRequested, this,
                [this] { popUpActions(aimAt(m_channels.current(), Aim::From::CellMenu)); });
    }
    // Moving the mouse over the table counts as use and starts the countdown afresh, as a key
    // press does.
    connect(m_intermediate, &ChannelTable::mouseMoved, this,
            [this] { m_branches.reloadIntermediateCountdown(); });
    connect(m_detailed, &DetailedView::menuRequested, this, [this] { popUpActions(presentAim()); });
    connect(m_detailed, &DetailedView::stateShown, this, [this](ChannelState shown) {
        // Refines what TabStrip1_Click has set, by the state in view: a suspended channel can't be
        // forced on a step but can jump, and one with a problem can do neither.
        item("mnuForceStep")
            ->setEnabled(!platform::isOneOf(shown, ChannelState::Suspended, ChannelState::Problem));
        item("mnuJump")->setEnabled(shown != ChannelState::Problem);
    });
    connect(m_quick, &QuickView::tileClicked, this,
            [this](int channel) { clickChannel(m_channels, channel); });
    // Whoever clicks the outlined cell again turns to it, too.
    connect(&m_channels, &ChannelModel::currentChanged, this, [this](int channel) {
        // Once this is empty, the channel in sight differs from it and counts as turned to. With 5
        // in sight at the label, a second click on 5 makes a scanned Suspend ask about 5, too.
        if (m_inSightAtLabel == channel)
            m_inSightAtLabel.reset();
        closeOutdatedResume();
    });
    connect(m_chart, &ChartView::channelChanged, this, &MainStatus::closeOutdatedResume);
    connect(m_tabs, &QTabWidget::currentChanged, this, &MainStatus::TabStrip1_Click);
}

MainStatus::Tab MainStatus::tab() const
{
    return Tab(m_tabs->currentIndex());
}

void MainStatus::selectTab(Tab tab)
{
    // Emits currentChanged only if the tab really changes, so choosing the tab in front doesn't
    // run TabStrip1_Click again.
    m_tabs->setCurrentIndex(tab);
    if (tab == Normal)
        m_grid->setFocus();
}

void MainStatus::TabStrip1_Click()
{
    const bool isDetailed = tab() == Detailed;
    item("mnuForceStep")->setEnabled(isDetailed);
    item("mnuJump")->setEnabled(isDetailed);
    item("mnuToggleSelect")->setEnabled(isDetailed || settings().Advanced_Start_Screen == 0);
    item("mnuPrint")->setEnabled(tab() == Intermediate);
    // On each change of tab, also on the way into Detailed, so the safety data never stay open
    // from an earlier visit.
    m_detailed->hideSafetyData();
    if (isDetailed)
        m_detailed->showCurrentChannel();
    if (tab() == Intermediate) // or a countdown that began elsewhere would end the visit at once
        m_branches.reloadIntermediateCountdown();
    // After showCurrentChannel, so that the first refresh already shows the right channel.
    refreshVisibleView();
    closeOutdatedResume();
}

// Or it would drive a cell that nobody looks at any more.
void MainStatus::closeOutdatedResume()
{
    // Off the status page no channel counts as in sight, even though the hidden tab may still show
    // one.
    closeResumeDialog(*this, m_pages->currentWidget() == m_statusPage ? channelInSight() : std::nullopt);
}

void MainStatus::refreshVisibleView()
{
    if (m_pages->currentWidget() != m_statusPage)
        return;
    // Runs for each tab, because the empty note is what brings the legends back after Quick.
    m_infoPanel->showColorNote(tab() == Quick ? quickColorNote() : QString());
    if (tab() == Quick) {
        const Profiled profiled(ProfileSlot::QuickView);
        m_tabs->setTabText(Quick, m_quick->tabCaption());
        m_tabs->setTabToolTip(Quick, m_quick->tabHint());
        m_quick->UpdateQuickView();
    } else if (tab() == Intermediate) {
        const Profiled profiled(ProfileSlot::IntermediateView);
        m_intermediate->UpdateIntermediate();
    } else if (tab() == Detailed) {
        const Profiled profiled(ProfileSlot::DetailedView);
        m_detailed->UpdateDetailed();
    }
}

void MainStatus::UpdateStripChart()
{
    m_chart->UpdateStripChart();
}

void MainStatus::leaveIntermediateTab()
{
    if (tab() == Intermediate)
        selectTab(Normal);
}

void MainStatus::autoDisplayChanged(int)
{
    if (m_service)
        m_service->showDisplayButtons();
}

// Qt forgets that a minimised window was maximised. Some window managers bring it back without the keyboard,
// with which scanned stops come, or not at all.
void MainStatus::setMinimized(bool minimized)
{
    // Minimising adds its flag and keeps the others; coming back always means maximised, whatever
    // the state was before. A window already in the wanted state is left alone.
    if (minimized != isMinimized())
        setWindowState(minimized ? windowState() | Qt::WindowMinimized : Qt::WindowMaximized);
    if (!minimized)
        activateWindow();
}

// Menus and tool bar belong to the status page.
void MainStatus::showPage(QWidget *page)
{
    // Has to be asked before the switch. The focus moves only when the page really changes, or a
    // repeated call would take it from the field in use.
    const bool wasShown = m_pages->currentWidget() == page;
    m_pages->setCurrentWidget(page);
    for (QWidget *bar : std::initializer_list<QWidget *>{menuBar(), m_toolBar}) {
        bar->setVisible(page == m_statusPage);
        bar->setEnabled(page == m_statusPage);
    }
    if (page == m_statusPage && !wasShown) // or the number of the next channel would be typed to nobody
        m_tabs->currentWidget()->setFocus();
    closeOutdatedResume();
}

void MainStatus::hideStatus(bool byRequest)
{
    // Once set by a request, the flag survives later calls without one, and only showStatusPage
    // clears it. During maintenance just the flag is noted, and the page follows when Checkout
    // returns.
    m_hiddenByRequest |= byRequest;
    if (!m_checkout)
        showPage(m_blankPage);
}

void MainStatus::showStatusPage()
{
    m_hiddenByRequest = false;
    if (!m_checkout)
        showPage(m_statusPage);
}

void MainStatus::showMaintenance()
{
    // The pointer doubles as the sign that maintenance is open, so a second call changes nothing.
    if (m_checkout)
        return;
    m_checkout = new Checkout;
    m_title = windowTitle();
    setWindowTitle(Checkout::frameTitle);
    m_pages->addWidget(m_checkout);
    showPage(m_checkout);
    m_checkout->setFocus();
    connect(m_checkout, &Checkout::returned, this, [this] {
        if (!m_checkout)
            return;
        setWindowTitle(m_title);
        // The next page comes to the front before the old one is removed, or the stack would pick
        // one by itself and skip what showPage does.
        showPage(m_hiddenByRequest ? m_blankPage : m_statusPage);
        m_pages->removeWidget(m_checkout);
        // The pointer is cleared at once, so that a second returned finds nothing to do. The
        // object itself is still emitting the signal and may be deleted only later.
        std::exchange(m_checkout, nullptr)->deleteLater();
    });
}

void MainStatus::requestUnattendedShutdown()
{
    // A running timer isn't started again: several requests in a row lead to one shutdown, 500 ms
    // after the first.
    if (!m_remoteShutdown.isActive())
        m_remoteShutdown.start();
}

// The computer may be going off: not even the last message of a shutdown may hold that up. The screen may go
// first, and take the program along.
void MainStatus::endForTheSystem()
{
    mainLoop().endsForTheSystem = true;
    // A shutdown already under way isn't waited for. Otherwise the unattended one starts, by the
    // same timer as a remote request.
    if (mainLoop().shuttingDown)
        return endProgram();
    stopBeforeAnyEvent();
    requestUnattendedShutdown();
}

void MainStatus::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mainLoop().ended);
    // Later: while Qt closes a window, it takes a second request for granted.
    if (!mainLoop().ended)
        QTimer::singleShot(0, this, &MainStatus::Form_QueryUnload);
}

void MainStatus::Form_QueryUnload()
{
    // On a page blanked by request, closing does nothing at all. A page blanked without one
    // matches neither branch below, with the same result.
    if (m_hiddenByRequest)
        return;
    if (m_pages->currentWidget() == m_statusPage)
        outsideTimer([this] { m_shutdown.shutdown_click(); });
    else if (m_checkout)
        m_checkout->gosys_Click();
}

// What has to be done first where something else covers this window.
QString MainStatus::wayToShutdown() const
{
    // The alarm is named first if both obstacles are there. An empty result means that the way is
    // free, which answerLogout and CommTimer rely on.
    if (waitsForPower())
        return "Press \"Exit program\" in the alarm of the power failure first.";
    if (m_hiddenByRequest && settings().Special_GUI == records::VeskGui)
        return "Log in as administrator on the station's screen, then try again.";
    return {};
}

void MainStatus::answerLogout()
{
    const QString way = wayToShutdown();
    if (way.isEmpty())
        return outsideTimer([this] { m_shutdown.shutdown_click(); });
    m_logoutRefusal.ask({.text = "You can log out or switch off once the tester has ended. " + way,
                         .title = "Operator Alert",
                         .severity = platform::Severity::Information},
                        [](const platform::Answer &) {});
}

void MainStatus::CommTimer()
{
    m_branches.CommTimer();
    // Takes the refusal back by itself as soon as nothing stands in the way, so that no outdated
    // advice stays on the screen.
    if (wayToShutdown().isEmpty())
        m_logoutRefusal.withdraw();
}

} // namespace frontend
