#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"

// The boards never send of their own accord: the exports MainPollTester and PollTester ask them in turn.
namespace engine::link {

inline constexpr int pollingPlace = 830; // of event 102

// What PollTester returns.
enum PollResult : quint16 {
    AlreadyPolling = 0,
    GotDataPoints = 1,
    DownloadStarted = 2,
    NoDataPoints = 65535,
};

Unit &pollingUnit();

// Polls the boards that are due, and sleeps a millisecond when there is nothing to do.
void pollOrRest(qint16 caller);

bool isPolling();

// Gives a board time for a command, and polls the others meanwhile. No step is supervised until it is over:
// what is known of this board is out of date. In the middle of a board's reply it can only sleep.
void pauseBoard(int board, float seconds);
bool isAnyBoardPaused();

} // namespace engine::link
