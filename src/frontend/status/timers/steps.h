/*
 * Holds the fixed numbers that tell branches, steps and profile slots apart, and the function that
 * packs an error, its branch and its step into one event. Logged numbers lose their meaning if a
 * value here changes.
 */
#pragma once

#include "frontend/startup/engine/events.h"

// The numbers by which the event log and the profile report name the timer branches and their steps.
namespace frontend {

enum class Routine { CommTimer = 400, HeartbeatTimer = 500, UpdateTimerVB = 600 };

// A plain enum, so a step converts to the int m_step. Steps are unique within a branch only; 0
// occurs in all three, hence the routine goes along in the event.
struct UpdateStep {
    enum { Housekeeping = 0, Barcode = 10, Status = 30, Views = 40, StartMessages = 50, End = 60 };
};

struct CommStep {
    enum {
        Fallback = 0,
        DataFiles = 100,
        ShellWatchdog = 300,
        Publication = 400,
        ShellFlags = 500,
        Combined = 600,
        WindowModes = 1100,
        EngineShutdown = 1200,
        RequestFolder = 1700,
        AutoTest = 1800,
        Rates = 1900,
        RowRefresh = 2000,
        PerfBuffer = 2100,
        StripChart = 2400,
        End = 2700,
    };
};

struct HeartbeatStep {
    enum { StallCheck = 0, ShellFlush = 1, DiskQuery = 2, DiskState = 4, Chambers = 5, End = 6 };
};

struct ProfileSlot {
    enum {
        UpdateTimerVB = 5,
        Barcode = 7,
        FailedBoards = 10,
        QuickView = 11,
        IntermediateView = 12,
        DetailedView = 13,
        StartMessages = 14,
        CommTimer = 15,
        ShellWatchdog = 18,
        ShellLink = 19,
        AutoTest = 20,
        Rates = 21,
        StripChart = 22,
        HeartbeatTimer = 23,
        StallCheck = 24,
        ShellFlush = 25,
        DiskWatch = 26,
        Chambers = 27,
    };
};

// Error 71 in the disk query of the heartbeat gives p1 71, p2 500 and p3 2.
inline void reportBranchError(int errorNumber, Routine routine, int step)
{
    constexpr int runtimeErrorEvent = 100;
    reportEvent({.type = 0, .code = runtimeErrorEvent, .p1 = errorNumber, .p2 = int(routine), .p3 = step});
}

} // namespace frontend
