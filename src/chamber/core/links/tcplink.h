#pragma once

#include "chamber/core/links/wire.h"
#include "platform/network/socket.h"

namespace chamber {

// A connection to one chamber, or to the gateway before it. No call outlasts its limit or the driver.
class TcpLink
{
public:
    static inline const QString cannotConnect = "Cannot connect to EV controller socket at";

    // Some types word a failed connection in their own way.
    explicit TcpLink(Wire wire, QString failedConnection = cannotConnect)
        : m_wire(std::move(wire)), m_failedConnection(std::move(failedConnection))
    {}

    // Nothing to do while it is connected to this very peer.
    Result<void> connect(const QString &address, quint16 port);
    // The same for a peer that must answer a ping first, unless the last connection came about.
    Result<void> CheckConnection(const QString &address, quint16 port);
    void close() { m_socket.reset(); }
    bool isConnected() const { return m_socket.has_value(); }
    // For a reply whose end isn't marked: whether more of it comes.
    bool hasMore(std::chrono::milliseconds within) const { return m_socket && m_socket->canRead(within); }

    Result<void> send(QByteArrayView bytes);
    Result<QByteArray> await(const TakeReply &take, std::chrono::milliseconds limit = replyLimit);
    // Sends a request and awaits its reply. After a silence the connection is closed, so that a reply which
    // comes too late can't answer the next request.
    Result<QByteArray> ask(QByteArrayView request, const TakeReply &take,
                           std::chrono::milliseconds limit = replyLimit);

private:
    Result<void> receive(std::chrono::milliseconds limit);
    tl::unexpected<QString> lose(const QString &sentence);

    Wire m_wire;
    QString m_failedConnection;
    platform::Endpoint m_peer;
    std::optional<platform::Socket> m_socket;
    bool m_pingsFirst = true;
    QByteArray m_arrived;
};

// The connections of a driver whose chambers may stand behind one gateway, which often takes no second one.
class TcpLinks
{
public:
    explicit TcpLinks(Wire shared, QString failedConnection = TcpLink::cannotConnect)
        : m_wire(std::move(shared)), m_failedConnection(std::move(failedConnection))
    {}

    // The same link for the same peer. Only while the driver is made: afterwards each belongs to one line.
    TcpLink *to(const QString &address, quint16 port)
    {
        return &m_links.try_emplace({address, port}, m_wire, m_failedConnection).first->second;
    }

private:
    Wire m_wire;
    QString m_failedConnection;
    std::map<std::pair<QString, quint16>, TcpLink> m_links;
};

} // namespace chamber
