#pragma once

#include "engine/link/commands/boardwork.h"

#include <functional>
#include <memory>
#include <utility>
#include <vector>

// Nearly all of a load's time is pauses that its board needs, so several boards are loaded in turns.
namespace engine::start {

class ChannelLoad
{
public:
    virtual ~ChannelLoad() = default;

    // Goes on up to the board's next rest. False when it is over.
    virtual bool advance() = 0;
    // Whether the board holds the channel's test. The operator is told why not.
    virtual bool conclude() = 0;
};

// Each with its channel; the one that has waited longest for its turn comes first.
using ChannelLoads = std::vector<std::pair<int, std::unique_ptr<ChannelLoad>>>;

// Channels of different boards, and not so many that the rest of the program would notice.
std::vector<int> nextInTurn(const std::vector<int> &channels);

// `ended` gets each channel with the outcome of its load. A load that `isWanted` denies then is dropped. What
// is left when the work may pause stays in `loads`. Each call looks at them once at least.
void loadInTurns(
    ChannelLoads &loads, const std::function<void(int channel, bool loaded)> &ended,
    const std::function<bool(int channel)> &isWanted,
    const std::function<bool()> &mayPause = [] { return false; });

} // namespace engine::start
