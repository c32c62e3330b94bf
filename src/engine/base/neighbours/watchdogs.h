#pragma once

#include <QString>

namespace engine::neighbours {

// What lower rooms ask of the watchdogs.
struct Watchdogs {
    void (*CheckPowerFailFlag)(int channel) = [](int) {};
    bool (*ProcessSafeties)(int channel) = [](int) { return false; }; // whether it stopped the channel
    void (*AuditRaiseFalseDataCount)(int channel) = [](int) {};
    void (*showDoorCountdown)(const QString &text) = [](const QString &) {
    }; // if the door-lock window is open
};

Watchdogs &watchdogs();

} // namespace engine::neighbours
