#pragma once

#include "platform/network/udpsocket.h"

#include <QByteArray>

#include <stop_token>

namespace boardloader {

// Talks to one board at a time, and hears nobody else.
class BoardSocket
{
public:
    // On any other port while this one is taken: boards answer to where a request came from.
    static Result<BoardSocket> open(quint16 port);

    // What has arrived so far is forgotten. A frame that can't be sent is one that gets no reply.
    void send(platform::Endpoint board, QByteArrayView frame);
    // The next datagram from the address that was last sent to.
    std::optional<QByteArray> receive(std::chrono::steady_clock::time_point deadline,
                                      const std::stop_token &stop = {});

private:
    explicit BoardSocket(platform::UdpSocket socket) : m_socket(std::move(socket)) {}

    platform::UdpSocket m_socket;
    quint32 m_board = 0;
};

} // namespace boardloader
