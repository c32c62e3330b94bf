#pragma once

#include "platform/network/socket.h"

namespace platform {

// An IPv4 datagram socket that never blocks longer than it is told to and allocates nothing.
class UdpSocket
{
public:
    using Datagram = Socket::Received; // its size is that of what was put into the buffer

    static Result<UdpSocket> open(Endpoint local = {});
    // For a device that answers to its own port number. Where that is taken at another address of this
    // machine, as by a simulated device, only the address that faces the peer is bound.
    static Result<UdpSocket> openTowards(Endpoint peer);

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
