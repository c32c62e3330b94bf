#pragma once

#include "engine/base/unit.h"

#include <chrono>

namespace engine::exec {

// When ExecuteAll makes its round: once an interval, and after a round that took long not for a while, so
// that supervision never crowds out the polling.
class RoundSchedule
{
public:
    using Time = std::chrono::nanoseconds;

    // Also counts the rounds that are skipped.
    bool takeTurn(Time now, Time interval);
    void noteRound(Time start, Time end);

private:
    Time m_idleSince{};
    Time m_lastRoundEnd{};
    qint64 m_roundsToSkip = 0;
};

Unit &executeAllUnit();

// Supervises the channels of all boards, if that is due. Comes at the end of every poll.
void ExecuteAll();

// A board's part of the round. One command to the board ends it, and the next begins behind that channel. On
// system type 1 each round looks at all channels.
void superviseBoard(int board);

} // namespace engine::exec
