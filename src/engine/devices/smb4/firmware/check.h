#pragma once

#include <QColor>
#include <QStringList>

#include <functional>
#include <vector>

namespace engine::devices::smb4 {

// At the link's start: asks every board for its control data until all have answered. It gives up a silent
// one, since nobody may be there to close the window, and the link takes that up whenever it answers.
class FirmwareCheck
{
public:
    struct Status {
        QString text;
        QColor color;
    };

    explicit FirmwareCheck(int boards) : m_boards(boards) {}

    // Every 500 ms.
    void tick();
    bool isOver() const;
    QStringList silentBoards() const; // their addresses
    int boards() const { return int(m_boards.size()); }
    Status statusOf(int board) const;

private:
    enum State { Waiting, ReadyToAskAgain, Asked, AskedAgain, InBootLoader, Ready };

    struct Board {
        State state = Waiting;
        int PingFailCount = 0;
        int GoodCount = 0;
    };

    static Board next(Board board, int index);

    std::vector<Board> m_boards;
    int m_ticks = 0;
};

// Waits in the check's window until it is over or the operator closes it. `everyTick` runs every
// 100 ms meanwhile.
void runFirmwareCheck(const std::function<void()> &everyTick);

} // namespace engine::devices::smb4
