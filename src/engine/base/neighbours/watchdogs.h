#pragma once

#include <QString>

namespace engine::neighbours {

// What lower rooms ask of the watchdogs.
struct Watchdogs {
    void (*CheckPowerFailFlag)(int channel) = [](int) {};
    // Suspends a test that can't go on, to resume it behind the power failure. False without one.
    bool (*suspendForPowerFailure)(int channel) = [](int) { return false; };
    bool (*ProcessSafeties)(int channel) = [](int) { return false; }; // whether it stopped the channel
    void (*AuditRaiseFalseDataCount)(int channel) = [](int) {};
    void (*showDoorCountdown)(const QString &text) = [](const QString &) {};
    // All tests stand for a power failure, and what is to go on by itself waits for its end.
    bool (*awaitsPower)() = [] { return false; };
    // The channel stands, and its test is to be resumed without anybody's doing.
    bool (*isAutoResumeDue)(int channel) = [](int) { return false; };
    void (*InitAudit)() = [] {};
    void (*InitStackLight)() = [] {};
    // Whether it takes over the download of that board, and with it the front end's `downloadBoard`.
    bool (*InitDownload)(int board) = [](int) { return false; };
    bool (*ProceedDownload)() = [] { return false; }; // whether such a download is running
    // The interlock and smoke alarm, until the operator has acknowledged it.
    void (*raiseAlarm)(const QString &text) = [](const QString &) {};
    bool (*isAlarmUnacknowledged)() = [] { return false; };
};

Watchdogs &watchdogs();

} // namespace engine::neighbours
