#pragma once

#include <QtGlobal>

#include <functional>

// The UI thread's two jobs: polling the boards and serving the windows.
namespace frontend {

struct MainLoopState {
    bool InDoEvents = false; // the loop is processing events: the main timer polls in its place
    bool UpdateTimerEnabled = false;
    bool CommTimerEnabled = false;
    bool HeartbeatTimerEnabled = false;
    qint64 NextUpdateTick = 0;
    qint64 NextCommTick = 0;
    qint64 NextHeartbeatTick = 0;
    qint64 LastPollTick = 0;
    qint64 lastPollTook = 0; // ms
    bool PollBusy = false;
    bool TimerBusy = false;
    bool engineWaits = false; // it is in the middle of a start, and has let events run
    int BusyTicks = 0;
    bool shuttingDown = false;
    bool endsForTheSystem = false; // nobody may be there to read a message
    bool ended = false;

    // A question that opened now would hold up polling, supervision or the remote control until it is
    // answered.
    bool isInsideWork() const { return TimerBusy || PollBusy || engineWaits; }
};

MainLoopState &mainLoop();

// Sets the schedule and switches the main timer on.
void enterMainLoop();
// Polls while no event waits, and processes events otherwise, until `done` holds or the program ends.
void runMainLoop(const std::function<bool()> &done);

// The shutdown's first step: from now on nothing polls by itself and the 100 ms branch rests.
void stopPolling();
// Its last: the main timer stops, every wait for the operator returns, and the main loop ends.
void endProgram();

// The engine's main timer calls this.
void RunMainTimer();

// The engine calls this in its waits. Mouse and keys have to wait.
void DoEventsVB();

// For a command that takes long: polls if the boards have waited, and processes no events. Cheap otherwise.
void pollMeanwhile();

// Processes events meanwhile.
void DelaySeconds(double seconds);

} // namespace frontend
