#pragma once

#include "engine/devices/smb4/link/serverboard.h"

#include <QLoggingCategory>

#include <condition_variable>
#include <thread>

namespace engine::devices::smb4 {

Q_DECLARE_LOGGING_CATEGORY(lcSmb4)

// Puts what a datagram says into the board that sent it, whose number is `index`.
void handleDatagram(ServerBoard &board, int index, QByteArrayView datagram);

// Two threads with a ring between them, so that a slow plug-in doesn't keep the socket from being read.
// Nothing is allocated for a datagram.
class Receiver
{
public:
    Receiver(platform::Socket &socket, ServerBoards &boards);

    qint64 handledScans() const { return m_handled; }

private:
    static constexpr int ringSlots = 4096; // one stays free

    struct Slot {
        qsizetype RxLen = 0;
        quint32 RxAddr = 0;
        std::array<char, maxDatagram> RxMsg;
    };

    void listen(const std::stop_token &stop);
    void handle(const std::stop_token &stop);

    platform::Socket &m_socket;
    ServerBoards &m_boards;
    std::vector<Slot> m_ring{ringSlots};
    std::mutex m_mutex; // for the two indexes
    std::condition_variable_any m_arrived;
    int m_readPtr = 0, m_writePtr = 0;
    std::atomic<qint64> m_handled = 0;
    std::jthread m_handler, m_listener;
};

} // namespace engine::devices::smb4
