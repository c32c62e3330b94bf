#pragma once

#include <QString>

namespace engine::link {

// Shows a text on the front end's status line, cut to 255 characters.
void ShowStatusText(const QString &text);
// Returns isCatchingUp. What is left for a later look then is no riddle to the operator.
bool tellIfCatchingUp(int board);

void SleepSeconds(float seconds);
// Waits, and lets the front end process its events meanwhile.
void WaitWithDoEvents(double seconds);
// Waits, and keeps the boards polled meanwhile.
void WaitPolling(double seconds);
// Gives the channel's board time before the next segment of a transfer. A transfer inside a poll has to find
// the channel as it left it, so the board isn't polled meanwhile.
void waitForBoardOf(int channel, double seconds);

// For long work to call between its parts, to which it leaves half of the time.
void pollDueBoards();
// Polls the channel's board until it has no data point left in store; false when it doesn't say so.
bool fetchDataPoints(int channel);

} // namespace engine::link
