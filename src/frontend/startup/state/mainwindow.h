#pragma once

#include "frontend/startup/state/state.h"

class QWidget;

namespace frontend {

// The main window as the rooms below it see it. Until there is one, these defaults stand in.
class MainWindowPort
{
public:
    virtual ~MainWindowPort() = default;

    // The branches of the main timer: every 100 ms, every second, every ten seconds.
    virtual void UpdateTimerVB() {}
    virtual void CommTimer() {}
    virtual void HeartbeatTimer() {}

    // state().cells[channel] is new.
    virtual void cellChanged(int /*channel*/) {}
    // In the one-line message display.
    virtual void showStatus(const QString & /*text*/) {}
    // The label of a channel or "SUSPEND.CMD", or one behind the other, from a window that takes its own
    // codes.
    virtual void takeLabel(const QString & /*label*/) {}
    // The operator has started a test on this channel alone: his next command is for it.
    virtual void turnToStarted(int /*channel*/) {}
    // state().AutoDisplayTable[auxBoard] is new.
    virtual void autoDisplayChanged(int /*auxBoard*/) {}

    // What dialogs are centred over.
    virtual QWidget *frame() { return nullptr; }
};

MainWindowPort &mainWindow();
// Null when the window goes.
void setMainWindow(MainWindowPort *window);

} // namespace frontend
