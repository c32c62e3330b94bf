#include "nettools/nettest/protocol/client.h"

#include "nettools/nettest/protocol/replytexts.h"
#include "nettools/nettest/protocol/requests.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/time/clock.h"
#include "records/remote/payload.h"

#include <QEventLoop>
#include <QTimer>

namespace nettest {

using platform::isOneOf;

Result<void> Client::openUdp(const QString &address, int port)
{
    SystemMode = nettools::DetectSystemMode();
    return link.openUdp(address, port).map([this] { checkVersion(); });
}

Result<void> Client::openTcp(const QString &address, int port)
{
    return link.openTcp(address, port).map([this] { checkVersion(); });
}

void Client::checkVersion()
{
    CheckAPIFlag = true;
    link.send(request(Request::VersionInfo));
}

void Client::HandleReply(const QByteArray &bytes)
{
    if (bytes.size() < headerSize)
        return;
    const TUDPData reply = messageFrom(bytes);
    const Request kind = reply.request();
    if (m_waitingQuery)
        return std::exchange(m_waitingQuery, {})(reply);
    if (kind == Request::VersionInfo && CheckAPIFlag && isOneOf(reply.get<u16>(), 1, 2)) {
        APIVersion = reply.get<u16>();
        CheckAPIFlag = false;
        return onVersionKnown();
    }
    if (isOneOf(kind, Request::FileListing, Request::FileSend, Request::FileGet))
        return files.take(reply, bytes.size());

    if (sheet.take(reply))
        onSheetChanged();
    if (const std::optional<QString> text = messageAbout(reply, SystemMode))
        platform::notify({*text});
    else if (groupOf(kind) == Group::SmartBattery)
        onBatteryReply(reply);
}

bool Client::query(const TUDPData &question, TUDPData &reply, qint32 &timeout)
{
    reply = question;
    link.send(wireBytes(question, headerSize));
    const quint64 sent = platform::tick64();
    QEventLoop loop;
    m_waitingQuery = [&](const TUDPData &first) {
        reply = first;
        timeout = qint32(platform::tick64() - sent);
        loop.quit();
    };
    QTimer::singleShot(std::max(timeout, 0), &loop, &QEventLoop::quit);
    loop.exec();
    return !std::exchange(m_waitingQuery, {});
}

bool Client::GetSysInfo(TUDPData &TxData, qint32 &Timeout)
{
    return query(message(Request::SystemInfo), TxData, Timeout);
}

bool Client::GetStatus(TUDPData &TxData, qint32 &Timeout)
{
    return query(message(Request::StatusFlags, 0, maxChannelsInRange), TxData, Timeout);
}

bool Client::GetVoltage(TUDPData &TxData, qint32 &Timeout)
{
    return query(message(Request::Voltages, 0, maxChannelsInRange), TxData, Timeout);
}

bool Client::GetCurrent(TUDPData &TxData, qint32 &Timeout)
{
    return query(message(Request::Currents, 0, maxChannelsInRange), TxData, Timeout);
}

} // namespace nettest
