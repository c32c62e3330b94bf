#pragma once

#include "net/tcpclient.h"
#include "net/udp.h"

namespace nettest {

// The way to the tester: closed, UDP or TCP.
class Link
{
public:
    using Receiver = std::function<void(const QByteArray &reply)>;

    explicit Link(Receiver receiver) : m_receiver(std::move(receiver)) {}

    // Sends from the port above the tester's.
    Result<void> openUdp(const QString &address, int port);
    Result<void> openTcp(const QString &address, int port);
    void close();

    bool isUdp() const { return bool(UDP); }
    bool isTcp() const { return bool(TCP); }

    // Lost without notice while the link is closed or the tester away.
    void send(QByteArrayView request);

private:
    Receiver m_receiver;
    std::unique_ptr<net::THxUdp> UDP;
    std::unique_ptr<net::THxTcpClient> TCP;
};

} // namespace nettest
