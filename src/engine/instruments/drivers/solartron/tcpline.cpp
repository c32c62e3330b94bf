/*
 * Keeps a TCP connection for a thread that may be cancelled while it waits. m_peer lasts from a
 * successful connect() to close(), whereas m_socket goes as soon as sending or receiving fails; a
 * peer without a socket is therefore a broken line, which reconnect() can restore.
 */
#include "engine/instruments/drivers/solartron/tcpline.h"

#include <QDeadlineTimer>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds, platform::Socket;

Q_LOGGING_CATEGORY(lcSolartron, "trevik.engine.solartron", QtInfoMsg)

constexpr milliseconds longestConnect = 21s, longestReconnect = 3s, longestSend = 1s, lookInterval = 20ms;
constexpr qsizetype mostKept = 1 << 20;

} // namespace

bool TcpLine::connect(platform::Endpoint peer)
{
    close();
    // After a failed attempt no peer is kept, so the line is closed rather than broken.
    if (connectWithin(peer, longestConnect))
        m_peer = peer;
    return isInUse();
}

bool TcpLine::reconnect()
{
    // A connection that the peer has closed is noticed only by reading from it.
    gatherWaiting();
    return isBroken() && connectWithin(*m_peer, longestReconnect);
}

bool TcpLine::connectWithin(platform::Endpoint peer, milliseconds limit)
{
    auto socket = Socket::open(Socket::Kind::Tcp);
    const auto connects = [&] {
        // Cancelling shuts the socket down from outside, which ends a connect() that is still
        // waiting.
        const std::stop_callback cutShort(m_thread.cancellation(), [&] { socket->shutDown(); });
        return !m_thread.isCancelled() && socket->connect(peer, limit);
    };
    if (!socket || !connects())
        return false;
    m_socket = std::move(*socket);
    received.clear();
    return true;
}

void TcpLine::close()
{
    m_peer.reset();
    m_socket.reset();
}

bool TcpLine::send(QByteArrayView bytes)
{
    if (!m_socket || m_thread.isCancelled())
        return false;
    qCDebug(lcSolartron) << "sent" << bytes.toByteArray().toHex(' ');
    if (!m_socket->send(bytes, longestSend))
        m_socket.reset();
    return m_socket.has_value();
}

bool TcpLine::receive(milliseconds wait)
{
    std::array<char, 4096> buffer;
    const auto got = m_socket->receive(buffer, wait);
    // Zero bytes mean that the peer has closed the connection; no value inside means only that
    // nothing came in time.
    if (!got || (*got && (*got)->size == 0)) {
        m_socket.reset();
        return false;
    }
    if (!*got)
        return false;
    const QByteArray bytes(buffer.data(), (*got)->size);
    qCDebug(lcSolartron) << "received" << bytes.toHex(' ');
    received = (received + bytes).right(mostKept);
    return true;
}

bool TcpLine::gather(const std::function<bool()> &isEnough, milliseconds timeOut)
{
    const QDeadlineTimer deadline(timeOut, Qt::PreciseTimer);
    // One more look follows the deadline, so even a time-out of 0 reads once.
    for (bool isLastLook = false; !isEnough();) {
        if (isLastLook || !m_socket || m_thread.isCancelled())
            return false;
        isLastLook = deadline.hasExpired();
        receive(std::min(milliseconds(deadline.remainingTime()), lookInterval));
    }
    return true;
}

void TcpLine::gatherWaiting()
{
    // The limit ends the loop under a steady stream, before receive() would cut off the oldest
    // bytes.
    while (m_socket && received.size() < mostKept && receive(0ms)) {
    }
}

} // namespace engine::instruments
