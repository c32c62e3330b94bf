#pragma once

#include "engine/devices/smb4/link/positionstore.h"
#include "engine/devices/smb4/setup/addressfile.h"
#include "platform/time/moment.h"

#include <atomic>
#include <deque>

namespace engine::devices::smb4 {

enum class BoardState { Normal, NotResponding, InBootLoader };

// What a board has told about itself, and when.
struct BoardIdentity {
    quint8 bootLoaderMinor = 0, bootLoaderMajor = 0;
    quint8 minor = 0, major = 0;
    platform::DateTime bootInfoTime = 0;
    platform::DateTime controlDataTime = 0; // 0: none since it was cleared
};

// One server board, as the UI thread, the receiver and the sender share it.
class ServerBoard
{
public:
    enum Traffic { Pings, Commands }; // any scan answers a ping

    explicit ServerBoard(TBoardAddressSettings settings);

    const TBoardAddressSettings address;
    std::array<TSMB4PosStatus, positionsPerBoard> positions;
    std::atomic<BoardState> SMB4BoardState = BoardState::Normal;

    // False while 199 commands wait.
    bool QueueServerCmd(TSMB4CMD command);
    std::optional<TSMB4CMD> takeCommand();
    bool hasWaitingCommands() const;

    void noteSent(Traffic traffic);
    void noteReceived(Traffic traffic);
    // In µs. Zero or negative: how long the last one has waited for its answer.
    qint64 PingAge() const; // else how long the answer took
    qint64 CmdAge() const;  // else how long ago the answer came

    BoardIdentity identity() const;
    void changeIdentity(const std::function<void(BoardIdentity &)> &change);

    void markUnreachable();

private:
    struct Exchange {
        qint64 sentUs, receivedUs;
    };

    mutable std::mutex m_mutex;
    std::deque<TSMB4CMD> m_commands;
    std::array<Exchange, 2> m_exchanges;
    BoardIdentity m_identity;
};

using ServerBoards = std::deque<ServerBoard>;

} // namespace engine::devices::smb4
