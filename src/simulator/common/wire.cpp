/*
 * Carries a board's frames over UDP or raw Ethernet behind the one interface Wire. Over UDP a
 * length of two bytes goes before each frame, which receive() checks and strips and send() adds. A
 * reply goes to the sender of the last sound datagram, so receive() has to come before send().
 */
#include "simulator/common/wire.h"

#include "platform/bytes.h"
#include "platform/network/ethernet.h"

namespace simulator {
namespace {

// A datagram is a frame behind its length.
class UdpWire final : public Wire
{
public:
    explicit UdpWire(platform::UdpSocket socket) : m_socket(std::move(socket)) {}

    Result<QByteArrayView> receive(std::chrono::microseconds wait) override
    {
        return m_socket.receive(m_buffer, wait).map([this](const auto &datagram) {
            const QByteArrayView bytes(m_buffer.data(), datagram ? datagram->size : 0);
            // A datagram of 66 bytes has to announce 64. No datagram counts as size 0, which never
            // matches, so `datagram` is set below this check.
            if (bytes.size() != platform::valueAt<quint16>(bytes) + 2)
                return QByteArrayView();
            m_peer = datagram->from;
            return bytes.sliced(2);
        });
    }

    Result<void> send(QByteArrayView frame) override
    {
        const auto length = quint16(frame.size());
        return m_socket.sendTo(m_peer, platform::bytesOf(length).toByteArray().append(frame));
    }

private:
    platform::UdpSocket m_socket;
    platform::Endpoint m_peer;
    // Room for the length and a frame of 2048 bytes; the view that receive() returns points in
    // here.
    std::array<char, 2050> m_buffer{};
};

class EthernetWire final : public Wire
{
public:
    explicit EthernetWire(platform::EthernetPort port) : m_port(std::move(port)) {}

    Result<QByteArrayView> receive(std::chrono::microseconds wait) override { return m_port.receive(wait); }
    Result<void> send(QByteArrayView frame) override { return m_port.send(frame); }

private:
    platform::EthernetPort m_port;
};

} // namespace

Result<std::unique_ptr<Wire>> openUdpWire(platform::Endpoint local)
{
    // The return type is spelled out because map() takes the type of its result from it, and
    // callers need a Wire.
    return platform::UdpSocket::open(local).map([](platform::UdpSocket &&socket) -> std::unique_ptr<Wire> {
        return std::make_unique<UdpWire>(std::move(socket));
    });
}

Result<std::unique_ptr<Wire>> openEthernetWire(const QString &adapter)
{
    return platform::EthernetPort::open(adapter).map(
        [](platform::EthernetPort &&port) -> std::unique_ptr<Wire> {
            return std::make_unique<EthernetWire>(std::move(port));
        });
}

} // namespace simulator
