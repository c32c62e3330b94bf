#include "net/blocksocket.h"

#include "net/addresses.h"

namespace net {
namespace {

constexpr std::chrono::microseconds waitForRoom(10);
// The sender is usually the UI thread, which a peer that has stopped reading must not hold for good.
constexpr std::chrono::seconds longestSend(5);
// Nor may one that floods it: the UI thread polls the boards between two pieces.
constexpr qsizetype mostReceivedAtOnce = 64 * 1024;

} // namespace

void THxBlockSocket::Disconnect()
{
    disconnect(m_socket.borrow());
}

void THxBlockSocket::disconnect(SharedSocket::Loan socket)
{
    if (!m_socket.close(std::move(socket)))
        return;
    if (const auto handler = OnDisconnect)
        handler();
}

Result<platform::Endpoint> THxBlockSocket::peer() const
{
    constexpr int notConnected = 10057;
    const auto socket = m_socket.borrow();
    if (!socket)
        return failure(socketErrorText(notConnected));
    return socket->peerEndpoint().map_error([](auto error) { return socketErrorText(error); });
}

bool THxBlockSocket::SendData(QByteArrayView bytes)
{
    std::unique_lock sending(m_sending);
    auto socket = m_socket.borrow();
    if (!socket || !socket->canWrite(waitForRoom))
        return false;
    if (!bytes.isEmpty() && socket->send(bytes, longestSend))
        return true;
    socket->shutDown(); // before the next sender gets its turn
    sending.unlock();
    disconnect(std::move(socket));
    return false;
}

Result<QByteArray> THxBlockSocket::ReceiveData()
{
    auto socket = m_socket.borrow();
    if (!socket)
        return QByteArray();
    const auto waiting = socket->bytesWaiting();
    if (!waiting)
        return failure("Ioctl went wrong, message: " + socketErrorText(waiting.error()));

    // Reading into no room at all would look like the end of the connection.
    QByteArray bytes(std::clamp<qsizetype>(*waiting, 1, mostReceivedAtOnce), Qt::Uninitialized);
    const auto received = socket->receive({bytes.data(), size_t(bytes.size())});
    if (received && !*received)
        return QByteArray();
    if (received && (*received)->size > 0) {
        bytes.truncate((*received)->size);
        return bytes;
    }
    disconnect(std::move(socket));
    return QByteArray();
}

} // namespace net
