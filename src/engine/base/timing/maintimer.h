#pragma once

#include "engine/base/unit.h"

// The tick that drives the tester: the export MainTimerEnabled switches it, and it calls the front end's
// MainTimerVB on the UI thread, first after 100 ms and then every 25 ms.
namespace engine::base {

Unit &mainTimerUnit();

// While this is true the main timer and the audit skip their ticks, for good.
bool MainTimerHold();

// Holds the main timer for as long as it lives, as around a command that is sent to a board by hand.
class HeldMainTimer
{
public:
    HeldMainTimer();
    ~HeldMainTimer();
    HeldMainTimer(const HeldMainTimer &) = delete;
    HeldMainTimer &operator=(const HeldMainTimer &) = delete;
};

// The front end switches it on as the last step of its start-up.
bool hasMainTimerStarted();

} // namespace engine::base
