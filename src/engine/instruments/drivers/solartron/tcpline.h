#pragma once

#include "engine/instruments/drivers/outside/sweepthread.h"
#include "platform/network/socket.h"

namespace engine::instruments {

// A connection that a sweep's thread waits on. While its job is cancelled it sends and hears nothing.
class TcpLine
{
public:
    explicit TcpLine(SweepThread &thread) : m_thread(thread) {}

    bool connect(platform::Endpoint peer);
    void close();
    bool isInUse() const { return m_peer.has_value(); } // from connect() to close(), even when it has broken
    bool isBroken() const { return m_peer && !m_socket; }
    // Connects once more if it has broken; whether it did.
    bool reconnect();

    bool send(QByteArrayView bytes);
    // Adds what arrives to `received` until `isEnough` says so; false when the time ran out first.
    bool gather(const std::function<bool()> &isEnough, std::chrono::milliseconds timeOut);
    void gatherWaiting();

    QByteArray received;

private:
    bool connectWithin(platform::Endpoint peer, std::chrono::milliseconds limit);
    bool receive(std::chrono::milliseconds wait);

    SweepThread &m_thread;
    std::optional<platform::Endpoint> m_peer;
    std::optional<platform::Socket> m_socket;
};

} // namespace engine::instruments
