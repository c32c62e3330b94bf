#include "nettools/nettest/protocol/client.h"

#include "nettools/nettest/protocol/replytexts.h"
#include "nettools/nettest/protocol/requests.h"
#include "platform/messages.h"
#include "platform/oneof.h"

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

} // namespace nettest
