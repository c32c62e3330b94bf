#pragma once

#include "net/addresses.h"
#include "net/basethread.h"
#include "net/blocksocket.h"

namespace net {

// Listens on every local address and serves any number of connections from one thread. A connection is known
// by its descriptor, the lowest that is free. Its events come on the UI thread and in order: new, data,
// aborted; only after the last is the descriptor given out again.
class THxTcpServer : public TBaseThread
{
public:
    THxTcpServer() = default;
    ~THxTcpServer() override;

    std::function<void(int descriptor)> OnNewClient;
    std::function<void(const QByteArray &bytes, int descriptor)> OnDataAvailable; // without framing
    std::function<void(int descriptor)> OnClientAborted;

    // A server that listens moves to the new port and keeps its connections.
    Result<void> SetPort(const QString &text);
    QString GetPort() const; // the port in use while listening, so "0" finds a free one
    Result<void> Listen();

    // A failure for a descriptor without a connection; otherwise see THxBlockSocket::SendData.
    Result<bool> SendData(QByteArrayView bytes, int descriptor);
    Result<bool> SendAnsiString(const QByteArray &text, int descriptor)
    {
        return SendData(text + '\0', descriptor);
    }

    Result<QString> GetClientAddress(int descriptor) const;
    Result<QString> GetClientPort(int descriptor) const;

private:
    using Connection = std::shared_ptr<THxBlockSocket>;

    void ExecProc() override;
    void AcceptClient();
    int AddConnection(const Connection &connection);
    void HandleDisconnect(int descriptor);
    void receiveFrom(THxBlockSocket &connection, int descriptor);
    Result<Connection> CheckDescr(int descriptor) const;
    std::vector<Connection> connections() const;

    NamedEndpoint m_local;
    SharedSocket m_listener;
    mutable std::mutex m_mutex;            // never held during an event
    std::vector<Connection> m_connections; // by descriptor; null once the close has been reported
};

} // namespace net
