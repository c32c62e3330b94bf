/*
 * Ties the window's pages, views, scanner and shutdown together behind the two interfaces it
 * implements. Timer ticks come in through the public overrides and go on to m_branches, which
 * holds the window itself and acts on it through the private ones. A command travels together with
 * an Aim, the channel it is for, taken from the tab in front, a menu or a scanned label. Members
 * are constructed in the order they are declared and destroyed in reverse, and several of them
 * depend on that.
 */
#pragma once

#include "frontend/startup/state/mainwindow.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/commands/channelcommands.h"
#include "frontend/status/commands/vocabulary.h"
#include "frontend/status/shutdown/shutdown.h"
#include "frontend/status/timers/branches.h"
#include "platform/processes/termination.h"
#include "platform/question.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scanner.h"

#include <QMainWindow>
#include <QPointer>

class QStackedWidget;
class QTabWidget;

namespace frontend {

class ChannelGrid;
class ChartView;
class Checkout;
class DetailedView;
class EVMonitorForm;
class IntermediateView;
class QuickView;
class ServicePanel;

// The tester program's one frame, made once the configuration is loaded. It shows the status page, the
// maintenance page or, on request, nothing, and closes only through the shutdown.
class MainStatus : public QMainWindow, public MainWindowPort, private BranchWindow
{
    Q_OBJECT

public:
    // The values are the indices of the tabs: tab() casts the current index to this type, so
    // makeStatusPage has to add the tabs in just this order.
    enum Tab { Detailed, Intermediate, Normal, Chart, Quick };

    MainStatus();
    ~MainStatus() override;

    // Beside the start dialog and the maintenance page all commands but Suspend do nothing. Without an aim
    // the tab's box holds no channel's number.
    void main_menu(Command command, const std::optional<Aim> &aim);
    // The aim is looked up at the moment of the call, so a command run later goes by what is in
    // sight then.
    void main_menu(Command command) { main_menu(command, presentAim()); }

    Tab tab() const;
    void selectTab(Tab tab);

    void UpdateTimerVB() override { m_branches.UpdateTimerVB(); }
    void CommTimer() override;
    void HeartbeatTimer() override { m_branches.HeartbeatTimer(); }
    void cellChanged(int channel) override { m_channels.noteChangedCell(channel); }
    void showStatus(const QString &text) override { m_infoPanel->showMessage(text); }
    void takeLabel(const QString &label) override;
    void turnToStarted(int channel) override;
    void autoDisplayChanged(int auxBoard) override;
    QWidget *frame() override { return this; }

    // Somebody logs out, or switches the computer off.
    void answerLogout();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    using AimedCommand = std::function<void(const std::optional<Aim> &aim)>;

    // mainstatus.cpp
    QWidget *makeStatusPage();
    void connectViews();
    void TabStrip1_Click();
    void closeOutdatedResume();
    void showPage(QWidget *page);
    void showMaintenance();
    void Form_QueryUnload();
    QString wayToShutdown() const;
    void endForTheSystem();

    InfoPanel &infoPanel() override { return *m_infoPanel; }
    void refreshVisibleView() override;
    void UpdateStripChart() override;
    void leaveIntermediateTab() override;
    void setMinimized(bool minimized) override;
    void hideStatus(bool byRequest) override;
    void showStatusPage() override;
    void requestUnattendedShutdown() override;
    bool isShuttingDown() const override { return m_shutdown.holdsStarts(); }

    // menus.cpp
    void makeMenus();
    void makeToolsMenu();
    void makeActionsMenu();
    void makeToolBar();
    QAction *add(QMenu *menu, const widgets::ActionLook &look, const AimedCommand &command,
                 bool shown = true);
    QAction *add(QMenu *menu, const widgets::ActionLook &look, const std::function<void()> &command,
                 bool shown = true);
    void popUpActions(const std::optional<Aim> &aim);
    AimedCommand issuing(Command command);
    QAction *item(const QString &name) const;

    // dispatcher.cpp
    void outsideTimer(const std::function<void()> &command);
    // Asked before a scanned label starts a test and before a scanned command other than Suspend
    // is carried out.
    bool heeds(Command command) const;
    void dispatch(Command command, const std::optional<Aim> &aim);
    std::optional<Aim> presentAim() const;
    static AimedCommand onAimed(const std::function<void(const Aim &)> &act);
    void startTests(const Aim &aim);
    void showDetails(int channel);
    void showChambers();

    // keys.cpp
    void hearCodes();
    bool Form_KeyDown(const QKeyEvent &key);
    void CheckBarcodeTimeout() override;
    // isHere is false for a code that came in elsewhere or beside a modal dialog. Such a code may
    // still name a channel or suspend it, but other commands are refused.
    void ProcessBarcode(const QString &code, bool isHere);
    void takeChannelLabel(const QString &label, bool isHere);
    void carryOut(Command command, const QString &code, bool isHere);
    // turnedTo is the channel that somebody has moved to since the label was scanned, or empty. It
    // is handed on from try to try, not looked up again.
    void suspendByLabel(int channel, std::optional<int> turnedTo);
    std::optional<int> channelInSight() const;

    // Stands ahead of the views, which are given a reference to it in the constructor and have to
    // be deleted before it.
    ChannelModel m_channels;
    // Gets the window while that is still being constructed, so it may keep the reference but not
    // yet call through it.
    TimerBranches m_branches{*this};
    Shutdown m_shutdown;
    ForceStep m_forceStep;

    QStackedWidget *m_pages;
    QWidget *m_statusPage = nullptr;
    QWidget *m_blankPage;
    // Null whenever the maintenance page isn't open, and the other methods test it for just that.
    // As a QPointer it also turns null if the page is deleted by somebody else.
    QPointer<Checkout> m_checkout;
    QString m_title; // while the maintenance page has put its own
    // Kept apart from the page in front, because it can be set or cleared while maintenance covers
    // everything. It then decides which page comes next.
    bool m_hiddenByRequest = false;

    QTabWidget *m_tabs;
    DetailedView *m_detailed;
    IntermediateView *m_intermediate;
    ChannelGrid *m_grid;
    ChartView *m_chart;
    QuickView *m_quick;
    InfoPanel *m_infoPanel;
    ServicePanel *m_service = nullptr;
    EVMonitorForm *m_chamberMonitor = nullptr;
    QMenu *m_actionsMenu = nullptr;
    std::optional<Aim> m_menuAim; // while it is open
    QToolBar *m_toolBar = nullptr;
    // Gathers remote requests and those of the system into one delayed start of the unattended
    // shutdown.
    QTimer m_remoteShutdown;
    // Holds the one refusal to log out, so that CommTimer can withdraw it later.
    platform::Question m_logoutRefusal;
    // Declared after m_shutdown and m_remoteShutdown, which its callback needs, so it is gone
    // before they are.
    platform::TerminationListener m_termination{[this] { endForTheSystem(); }};

    widgets::ScannerKeys m_scanner;
    std::optional<Aim> m_label; // scanned last, until a command is
    // The channel in view when the label was scanned. A different one now means that somebody has
    // turned to another channel in the meantime, and only then does a scanned Suspend ask about
    // it.
    std::optional<int> m_inSightAtLabel;
    // While set, a scanned reset is taken as the answer to the open question and not as a new
    // command, and a label doesn't start its free channel.
    bool m_asksForReset = false;
};

} // namespace frontend
