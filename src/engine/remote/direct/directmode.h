#pragma once

#include "engine/base/unit.h"
#include "engine/remote/direct/procedure.h"
#include "engine/remote/users/sessions.h"

// A channel as a programmable source. A set point rewrites one step of the channel's procedure on the board,
// and sends the channel there.
namespace engine::remote {

Unit &directModeUnit();

// Whether the system's boards take set points, variables and flags while they run.
bool takesLiveValues();

void InitDirectMode();

// Beside these there are the start routine's refusals, and 0.
namespace DirectStartRefusal {
enum : quint16 { WrongSystem = 1, NotAvailable = 2, NoProcedure = 3 };
}

// No other channel may be selected. This one rests at first; RestoreDirectModeSetPoint takes it from there.
quint16 StartDirectMode(int channel, const QString &testName, const SetPoint &point,
                        const DirectReports &reports, const Client &client);

enum class SetPointResult : quint16 {
    WrongSystem = 1,
    NotRunning = 2, // or its board doesn't answer
    TooSoon = 3,
    NotInDirectMode = 4,
    InFirstStep = 5,
    NoNumber = 6, // or a current below 0: the channel rests
    Forced = 256,
    Rewritten = 512,
    Unchanged = 768,
};

// One that is refused for now counts as soon as it may, or clients that don't look would leave their cells at
// the one before.
SetPointResult SetDirectModeSetPoint(int channel, const SetPoint &point);
// For the step supervision: brings the channel to its last set point if it isn't there.
void RestoreDirectModeSetPoint(int channel);
// Its board has the values of the start again, and gets the last set point before the channel runs. No
// current flows in any other step.
void noteDirectModeReloaded(int channel);
void ClearDirectMode(int channel);

// A channel that no request names for the watchdog's period is stopped.
void TouchDirectMode(int channel);
void CheckDirectModeWatchdog(quint64 nowMs);

} // namespace engine::remote
