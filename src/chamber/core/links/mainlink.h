#pragma once

#include "chamber/core/links/seriallink.h"
#include "chamber/core/links/udplink.h"

namespace chamber {

// Where the configuration puts a chamber's main link.
struct MainLinkSettings {
    bool usesIp = false;
    QString address = "192.168.127.251";
    quint16 port = 6767;
    int comPort = 1;
    platform::SerialSettings serial;
    bool isComPortAddress = false; // chamber n is at COM port n, for the types that know this
};

// The one link that a type's chambers share where they have none of their own.
class MainLink
{
public:
    // The pauses that a type's chambers need, and the shortest reply whose CR LF ends it.
    struct Manners {
        std::chrono::milliseconds beforeDatagram{0}, beforeWriting{0}, afterWriting{0};
        qsizetype shortestLine = 0; // 0: a reply ends with a silence
        bool knowsComPortAsAddress = false;
    };

    MainLink(MainLinkSettings settings, Manners manners, Wire wire);

    // One request and its reply.
    Result<QByteArray> PingController(int chamber, QByteArrayView request);

private:
    Result<QByteArray> askByDatagram(QByteArrayView request);
    Result<QByteArray> askBySerialPort(int chamber, QByteArrayView request);

    MainLinkSettings m_settings;
    Manners m_manners;
    std::stop_token m_stop;
    UdpLink m_datagrams;
    SerialLink m_serial;
};

} // namespace chamber
