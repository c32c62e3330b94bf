#pragma once

#include "frontend/startup/remote/shelllink.h"
#include "frontend/status/timers/diskwatch.h"
#include "frontend/status/window/infopanel.h"

namespace frontend {

// What the branches ask of the window. None of it may wait for the operator.
class BranchWindow
{
public:
    virtual ~BranchWindow() = default;

    virtual InfoPanel &infoPanel() = 0;
    virtual void CheckBarcodeTimeout() = 0;
    virtual void refreshVisibleView() = 0;
    virtual void UpdateStripChart() = 0;
    virtual void leaveIntermediateTab() = 0;

    virtual void setMinimized(bool minimized) = 0;
    // The frame stays. While it is hidden `byRequest`, the frame ignores a close request.
    virtual void hideStatus(bool byRequest) = 0;
    virtual void showStatusPage() = 0;

    virtual void requestUnattendedShutdown() = 0;
    virtual bool isShuttingDown() const = 0;
};

// The periodic work of the main timer. Each branch logs its own failures and overruns.
class TimerBranches
{
public:
    explicit TimerBranches(BranchWindow &window) : m_window(window) {}

    void UpdateTimerVB();  // every 100 ms
    void CommTimer();      // every second
    void HeartbeatTimer(); // every ten seconds

    // The operator is there: the Intermediate tab stays.
    void reloadIntermediateCountdown();

private:
    void updateSteps();
    void UpdateStatOLD();
    void sendStartMessages();

    void commSteps();
    void watchShell();
    void serveShell();
    void followWindowMode();
    void showRates();
    void refreshRowsOnRequest();

    void heartbeatSteps(bool hasStalled);

    BranchWindow &m_window;
    int m_step = 0; // of the branch that runs
    int m_statTickCount = 0;
    int m_viewTickCount = 0;
    int m_intermediateCountdown = 0;
    quint16 m_lastWindowMode = 0;
    bool m_isHiddenByShell = false;
    quint32 m_commLastTick = 0;
    DiskWatch m_diskWatch;
    bool m_showsHeartbeatError = false;
};

} // namespace frontend
