#pragma once

#include "boards/frame.h"
#include "platform/network/ethernet.h"
#include "platform/network/udpsocket.h"

#include <functional>

namespace boards {

// One of the two ways to the boards.
class Wire
{
public:
    struct Arrival {
        std::optional<Reply> reply; // none for other traffic; valid until the next call of receive
    };

    virtual Result<void> send(const MsgType &message) = 0;
    // Nothing when nothing came within `wait`, or the wire is dead.
    virtual std::optional<Arrival> receive(std::chrono::microseconds wait) = 0;

protected:
    ~Wire() = default;
};

// Opens its socket with the first request, and tries again with each one until that works. The boards reply
// to the port after their own.
class UdpWire final : public Wire
{
public:
    // Null for a station that isn't reached by UDP.
    using EndpointOf = std::function<const platform::Endpoint *(Station)>;
    explicit UdpWire(EndpointOf endpointOf) : m_endpointOf(std::move(endpointOf)) {}

    void close() { m_socket.reset(); }

    Result<void> send(const MsgType &message) override;
    std::optional<Arrival> receive(std::chrono::microseconds wait) override;

private:
    Result<void> open(quint16 port);

    EndpointOf m_endpointOf;
    std::optional<platform::UdpSocket> m_socket;
    std::array<char, 1472> m_datagram{};
};

class EthernetWire final : public Wire
{
public:
    Result<void> open(const QString &adapterName);
    void close() { m_port = {}; }
    // Why it couldn't be opened; only once.
    QString takeFault() { return std::exchange(m_fault, {}); }

    Result<void> send(const MsgType &message) override;
    std::optional<Arrival> receive(std::chrono::microseconds wait) override;

private:
    platform::EthernetPort m_port;
    QString m_fault;
};

} // namespace boards
