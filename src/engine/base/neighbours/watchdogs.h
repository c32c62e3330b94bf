#pragma once

namespace engine::neighbours {

// What lower rooms ask of the watchdogs.
struct Watchdogs {
    void (*CheckPowerFailFlag)(int channel) = [](int) {};
    void (*AuditRaiseFalseDataCount)(int channel) = [](int) {};
};

Watchdogs &watchdogs();

} // namespace engine::neighbours
