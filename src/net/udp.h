#pragma once

#include "net/addresses.h"
#include "net/basethread.h"
#include "net/sharedsocket.h"

#include <QByteArray>

namespace net {

// A datagram socket that sends to a destination and, once it has a listening port, receives on its own
// thread.
class THxUdp : public TBaseThread
{
public:
    THxUdp();
    ~THxUdp() override;

    // One call per datagram that is not empty.
    std::function<void(const QByteArray &bytes, const QString &remoteIp, const QString &port)>
        OnDataAvailable;

    // Replaces the socket. A port that can't be had is a notice, not a failure, and sending still works.
    Result<void> SetListeningPort(const QString &text);
    QString ListeningPort() const { return m_listeningPort; } // as it was set
    Result<void> Listen();                                    // tries again
    bool Listening() const { return m_bound; }

    Result<void> SetDestinationAddress(const QString &text);
    Result<void> SetDestinationPort(const QString &text);
    QString GetDestinationAddress() const;
    QString GetDestinationPort() const;
    QString GetRcvAddress() const; // of the last sender; "<unset>" before the first
    QString GetRcvPort() const;    // empty before the first

    // False when the datagram could not be sent; a failure when no destination was set.
    Result<bool> SendData(QByteArrayView bytes);
    Result<bool> SendAnsiString(const QByteArray &text) { return SendData(text + '\0'); }
    // To the last sender, where all later datagrams go too although the destination's texts stay.
    Result<bool> Reply(QByteArrayView bytes);
    Result<bool> ReplyStr(const QString &text);

private:
    void ExecProc() override;
    Result<void> openSocket();
    Result<QByteArray> ReceiveData();

    SharedSocket m_socket;
    std::atomic<bool> m_bound = false;
    NamedEndpoint m_local;
    QString m_listeningPort;

    mutable std::mutex m_mutex; // for these two, which an unsynchronized handler uses on the receive thread
    NamedEndpoint m_destination{.address = unsetText.toString()};
    std::optional<platform::Endpoint> m_lastSender;
};

} // namespace net
