#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"

// The boards never send of their own accord: the exports MainPollTester and PollTester ask them in turn.
namespace engine::link {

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

} // namespace engine::link
