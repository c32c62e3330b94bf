#pragma once

#include "nettools/installation/systemmode.h"
#include "nettools/nettest/protocol/channelsheet.h"
#include "nettools/nettest/protocol/link.h"
#include "nettools/nettest/protocol/remotefiles.h"

namespace nettest {

// The program without its windows. Requests don't wait: each reply is shown for what it is when it comes.
class Client
{
public:
    using TUDPData = records::remote::TUDPData;

    // Both then ask for the tester's API version.
    Result<void> openUdp(const QString &address, int port);
    Result<void> openTcp(const QString &address, int port);

    void HandleReply(const QByteArray &bytes);
    // A tester with 64 global flags and 50 variables.
    bool isNextGen() const { return APIVersion == 2; }

    ChannelSheet sheet;
    RemoteFiles files{[this](const QByteArray &bytes) { link.send(bytes); }};

    std::function<void()> onSheetChanged = [] {};
    std::function<void()> onVersionKnown = [] {};
    std::function<void(const TUDPData &)> onBatteryReply = [](const TUDPData &) {};

private:
    void checkVersion();

    nettools::SystemMode SystemMode = nettools::SystemMode::Nothing;
    int APIVersion = 0;
    bool CheckAPIFlag = false;

public:
    Link link{[this](const QByteArray &bytes) { HandleReply(bytes); }}; // last, so that it ends first
};

} // namespace nettest
