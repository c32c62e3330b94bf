#pragma once

#include "engine/devices/smb4/link/serverboard.h"

namespace engine::devices::smb4 {

// Judges whether one board is alive, pings it, and sends it one command at a time.
class BoardSender
{
public:
    struct Means {
        std::function<void(const TSMB4CMD &)> send;
        std::function<bool()> answersEcho;
        std::function<void(const QString &)> log;
    };

    BoardSender(ServerBoard &board, int index, Means means)
        : m_board(board), m_index(index), m_means(std::move(means))
    {}

    // One turn of the 20 ms cycle.
    void serve(qint64 nowMs);

private:
    bool noteWhetherResponding();
    void callSilentBoard(qint64 now);
    bool isBusy(qint64 now) const;
    void UnloadServerCmd(qint64 now);
    void noteSending(const TSMB4CMD &command, qint64 now);

    ServerBoard &m_board;
    int m_index;
    Means m_means;
    qint64 m_leftAloneUntil = 0;
    qint64 m_commandsHeldUntil = 0; // unless the last one is answered before
    qint64 m_lastPing = 0;
    int m_timeOutCount = 0; // turns in which a ping was overdue
};

} // namespace engine::devices::smb4
