#include "nettools/nettest/protocol/link.h"

#include "net/typedaddress.h"

namespace nettest {
namespace {

Result<QString> completeAddress(const QString &typed)
{
    const QString address = net::TrimIPaddr(typed);
    if (platform::parseAddress(address).value_or(0) == 0)
        return failure("Invalid address: " + typed);
    return address;
}

} // namespace

Result<void> Link::openUdp(const QString &address, int port)
{
    auto udp = std::make_unique<net::THxUdp>();
    udp->OnDataAvailable = [this](const QByteArray &bytes, const QString &, const QString &) {
        m_receiver(bytes);
    };
    return completeAddress(address)
        .and_then([&](const QString &complete) { return udp->SetDestinationAddress(complete); })
        .and_then([&] { return udp->SetDestinationPort(QString::number(port)); })
        .and_then([&] { return udp->SetListeningPort(QString::number(port + 1)); })
        .map([&] { UDP = std::move(udp); });
}

Result<void> Link::openTcp(const QString &address, int port)
{
    auto tcp = std::make_unique<net::THxTcpClient>();
    tcp->OnDataAvailable = m_receiver;
    return completeAddress(address)
        .and_then([&](const QString &complete) {
            return tcp->SetPort(QString::number(port)).and_then([&] { return tcp->SetAddress(complete); });
        })
        .and_then([&] { return tcp->Connect(); })
        .and_then([&](bool isConnected) -> Result<void> {
            if (!isConnected)
                return failure("Connection failed.");
            TCP = std::move(tcp);
            return {};
        });
}

void Link::close()
{
    UDP.reset();
    TCP.reset();
}

void Link::send(QByteArrayView request)
{
    if (UDP)
        std::ignore = UDP->SendData(request);
    else if (TCP)
        TCP->SendData(request);
}

} // namespace nettest
