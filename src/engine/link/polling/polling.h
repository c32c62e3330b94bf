#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"

#include <chrono>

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

// Whether less time has passed since the last pass over all boards than it took. With many boards, that is
// many times as long as a request, and a pass behind each would leave the work next to nothing.
bool isRoundRecent();
std::chrono::milliseconds sinceLastRound(); // from the end of that pass
// Polls the boards until `moment`, of platform::counter, but lets a short rest not end late for them.
void keepPollingUntil(qint64 moment);

// For the midst of long work. A tick of the front end then begins no pass right behind another one, or the
// reset of hundreds of channels would get next to nothing done.
void letEventsRun();

bool isPolling();

// Both give a board time for what it was sent. Nobody waits for that but the next request to the same board:
// after a rest the next command, after a pause the next poll too.
void restBoard(int board, double seconds);
void pauseBoard(int board, double seconds);
// Whether what is known of a board's channels is out of date. It is from a pause until the board's next
// reply, and from its reset until it has its tests back.
bool isOutOfDate(int board);
// Whether the board ran at its last poll. One that waits for its firmware or is left alone doesn't.
bool isBoardRunning(int board);

enum class Request { Poll, Command };
bool isReady(int board, Request request = Request::Command);
// Waits until the board takes such a request, and keeps the others polled. In the middle of a board's reply
// it can only sleep.
void waitForTurn(int board, Request request);
// To be called between the steps of many channels, which may take longer than a board should go without a
// poll.
void pollDuringLongSteps();
// fetchDataPoints for the middle of the steps, in which the boards aren't polled otherwise.
bool fetchDuringSteps(int channel);
// Whether the boards are polled while a single command waits, or in the middle of a transfer.
bool isWaitingForBoard();

} // namespace engine::link
