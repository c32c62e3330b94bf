#pragma once

#include "engine/link/wire/frame.h"
#include "platform/network/ethernet.h"
#include "platform/network/udpsocket.h"

namespace engine::link {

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

// Opens its socket with the first request, and tries again with each one until that works.
class UdpWire final : public Wire
{
public:
    void close() { m_socket.reset(); }

    Result<void> send(const MsgType &message) override;
    std::optional<Arrival> receive(std::chrono::microseconds wait) override;

private:
    std::optional<platform::UdpSocket> m_socket;
    std::array<char, 1472> m_datagram{};
};

class EthernetWire final : public Wire
{
public:
    Result<void> open(const QString &adapterName);
    void close() { m_port = {}; }

    Result<void> send(const MsgType &message) override;
    std::optional<Arrival> receive(std::chrono::microseconds wait) override;

private:
    platform::EthernetPort m_port;
    QString m_whyClosed; // until the operator has been told
};

bool isReachedByUdp(Station station);

} // namespace engine::link
