#pragma once

#include "net/sharedsocket.h"

#include <QByteArray>

#include <functional>

namespace net {

// One TCP connection, which one thread receives from while others send and close.
class THxBlockSocket
{
public:
    // Once per connection that Disconnect, the peer or a failed send has closed, on the thread that found
    // out. It is the last thing that such a call does.
    std::function<void()> OnDisconnect;

    void SetSocket(platform::Socket socket) { m_socket.set(std::move(socket)); }
    SharedSocket::Loan GetSocket() const { return m_socket.borrow(); }
    bool isConnected() const { return m_socket.isOpen(); }

    void CloseSocket() { m_socket.close(); } // without OnDisconnect
    void Disconnect();

    Result<platform::Endpoint> peer() const;

    // False with nothing sent when closed or while the send buffer is full. Otherwise all of the bytes go
    // out, or the connection is closed: a peer must not find half a message followed by the next.
    bool SendData(QByteArrayView bytes);
    // The bytes that wait now, without framing and 64 kB at most; empty when there are none or the peer has
    // closed.
    Result<QByteArray> ReceiveData();

private:
    void disconnect(SharedSocket::Loan socket);

    SharedSocket m_socket;
    std::mutex m_sending;
};

} // namespace net
