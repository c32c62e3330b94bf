#pragma once

#include "records/forward.h"

// What the formation shell sees and sets in the shared block, where it outlasts the tester program.
namespace engine::link {

// Returns all zeros when the front end has no block open.
records::chInfoType sharedChannelStatus(int channel);
void publishChannelStatus(int channel, const records::chInfoType &status);

// The outputs close the contacts of a tray's cells. A board that was reset has lost them.
void renewShellOutputs(int board);
bool restoreShellOutputs(int board); // as part of its set-up; false when it has none
quint64 contactDelayMs();
// A tray that reaches on to the next board has the contacts of all its cells on the first.
int contactBoardOf(int channel);

// Tells when the board has its new outputs and the contacts have moved.
class ContactWait
{
public:
    explicit ContactWait(int board) : m_board(board) { isOver(); }

    bool isOver(); // to be asked now and then

private:
    int m_board;
    quint64 m_closedAtMs = 0;
};

} // namespace engine::link
