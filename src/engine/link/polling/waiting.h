#pragma once

#include <QString>

namespace engine::link {

// On the front end's status line, cut to 255 characters.
void ShowStatusText(const QString &text);

void SleepSeconds(float seconds);
// Lets the front end process its events meanwhile.
void WaitWithDoEvents(double seconds);
// Keeps the boards polled meanwhile.
void WaitPolling(double seconds);
// WaitPolling, or inside a poll, where that could only sleep, a pause of the channel's board.
void waitForBoardOf(int channel, double seconds);

// For long work to call between its parts.
void pollDueBoards();
// Polls the channel's board until it has no data point left in store.
void fetchDataPoints(int channel);

} // namespace engine::link
