#pragma once

#include "net/addresses.h"
#include "net/basethread.h"
#include "net/blocksocket.h"

namespace net {

// A TCP connection with its own receive thread. Every close, and every attempt that fails, resets the texts
// of address and port: set the port again before the next Connect. Nothing reconnects by itself.
class THxTcpClient : public TBaseThread
{
public:
    THxTcpClient();
    ~THxTcpClient() override;

    // Whatever bytes were waiting: part of a message, or several.
    std::function<void(const QByteArray &bytes)> OnDataAvailable;
    // Once per connection, whoever closed it; on the UI thread.
    std::function<void()> OnConnectionClosed;

    Result<void> SetAddress(const QString &text);
    Result<void> SetPort(const QString &text); // closes the connection first
    // The peer's while connected, otherwise as set, or "<unknown>" and "<unset>".
    Result<QString> GetAddress() const;
    Result<QString> GetPort() const;
    Result<QString> GetXAddr() const; // our own address on this connection; empty without one

    // False when the peer refuses or can't be reached, which can take 21 seconds to find out.
    // A failure when no attempt could be made. Another thread may give the attempt up through `stop`.
    Result<bool> Connect(const std::stop_token &stop = {});
    bool GetConnected() const { return m_socket.isConnected(); }
    Result<void> SetConnected(bool connected);

    // See THxBlockSocket::SendData.
    bool SendData(QByteArrayView bytes) { return m_socket.SendData(bytes); }
    bool SendAnsiString(const QByteArray &text) { return SendAnsiStringEV(text, true); }
    bool SendAnsiStringEV(const QByteArray &text, bool addZero)
    {
        return SendData(addZero ? text + '\0' : text);
    }

private:
    void ExecProc() override;
    NamedEndpoint server() const;
    void resetTexts();

    THxBlockSocket m_socket;
    mutable std::mutex m_mutex; // the receive thread resets the texts when the peer closes
    NamedEndpoint m_server;
};

} // namespace net
