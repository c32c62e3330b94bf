#pragma once

#include <QColor>
#include <QString>

#include <functional>
#include <vector>

namespace engine::devices::smb4 {

// At the link's start: asks every board for its control data, again and again, until all have answered.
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
    bool allAreReady() const;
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
};

// Waits in the check's window until the boards are ready or the operator closes it. `everyTick` runs every
// 100 ms meanwhile.
void runFirmwareCheck(const std::function<void()> &everyTick);

} // namespace engine::devices::smb4
