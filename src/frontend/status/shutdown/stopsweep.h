#pragma once

#include "records/channelstate.h"
#include "records/forward.h"

#include <functional>
#include <vector>

namespace frontend {

// What a sweep does to a channel, by what it finds there.
struct SweepRule {
    bool (*stops)(const records::VBPositionData &);
    bool (*shutsDown)(records::ChannelState); // its state becomes ShutDown
};

// When the shell has stalled or the disk is full: every channel gets the stop.
extern const SweepRule emergencyRule;
// When the program is to end.
extern const SweepRule shutdownRule;
// When it ends.
extern const SweepRule lastRule;

// Stops the channel if the rule says so, and says whether it did.
bool stopByRule(int channel, const SweepRule &rule);

// All channels, those of live boards first: a dead board's time-outs must not keep a cell under current.
// Each is logged as suspended, and one that fails keeps no other from its stop. `stopped` follows each
// stop, with the state that the channel was found in.
void stopSweep(const SweepRule &rule,
               const std::function<void(int channel, records::ChannelState found)> &stopped = {});

// Nothing starts any more, and every test gets its stop before an event may end the program. The shutdown
// that follows logs them.
void stopBeforeAnyEvent();

} // namespace frontend
