#pragma once

#include "platform/socket.h"

namespace platform {

// An IPv4 datagram socket that never blocks longer than it is told to and allocates nothing.
class UdpSocket
{
public:
    using Datagram = Socket::Received; // its size is that of what was put into the buffer

    static Result<UdpSocket> open(Endpoint local = {});

    int setReceiveBuffer(int bytes) { return m_socket.setReceiveBuffer(bytes); }
    Endpoint localEndpoint() const;
    Result<void> sendTo(Endpoint to, QByteArrayView bytes);
    // Nothing when no datagram came within `wait`.
    Result<std::optional<Datagram>> receive(std::span<char> buffer, std::chrono::microseconds wait);

private:
    explicit UdpSocket(Socket socket) : m_socket(std::move(socket)) {}

    Socket m_socket;
};

} // namespace platform
