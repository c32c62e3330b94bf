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

    // These do wait, and take the first reply whatever it is. `Timeout`, in ms, becomes the time that it
    // took.
    bool GetSysInfo(TUDPData &TxData, qint32 &Timeout);
    bool GetStatus(TUDPData &TxData, qint32 &Timeout);
    bool GetVoltage(TUDPData &TxData, qint32 &Timeout);
    bool GetCurrent(TUDPData &TxData, qint32 &Timeout);

    ChannelSheet sheet;
    RemoteFiles files{[this](const QByteArray &bytes) { link.send(bytes); }};

    std::function<void()> onSheetChanged = [] {};
    std::function<void()> onVersionKnown = [] {};
    std::function<void(const TUDPData &)> onBatteryReply = [](const TUDPData &) {};

private:
    void checkVersion();
    bool query(const TUDPData &question, TUDPData &reply, qint32 &timeout);

    nettools::SystemMode SystemMode = nettools::SystemMode::Nothing;
    int APIVersion = 0;
    bool CheckAPIFlag = false;
    std::function<void(const TUDPData &)> m_waitingQuery;

public:
    Link link{[this](const QByteArray &bytes) { HandleReply(bytes); }}; // last, so that it ends first
};

} // namespace nettest
