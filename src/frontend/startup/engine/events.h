#pragma once

#include <QString>

#include <functional>

namespace frontend {

struct SysEvent {
    int type = 0, code = 0;
    double value = 0;
    int p1 = 0, p2 = 0, p3 = 0, p4 = 0;
    int board = -1, channel = -1;
    bool displayed = false;
};

// Into the system event log, with the present time.
void reportEvent(const SysEvent &event);

// Type 7 code 2, with the channel's board.
void reportSuspended(int channel);

// Runs `work`. What it throws becomes system event 100 with `place` as its location, and the result false.
bool guarded(int place, const std::function<void()> &work);
// What it throws only goes to the program's own log.
void quietly(const std::function<void()> &work);

} // namespace frontend
