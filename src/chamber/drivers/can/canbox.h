#pragma once

#include "chamber/core/links/udplink.h"

// The CAN box between the network and a CAN bus. It speaks in texts, each of which ends with CR.
namespace chamber {

using CanBytes = std::array<quint8, 8>;

struct CanFrame {
    quint32 id = 0;
    int length = 8;
    CanBytes data{};
};

QByteArray textOf(const CanFrame &frame);
// The first frame of a datagram; nothing when there is none.
std::optional<CanFrame> frameIn(QByteArrayView datagram);

struct CanBoxSettings {
    QString address;
    quint16 port = 0, listeningPort = 0;
    int kilobaud = 0;
};

class CanBox
{
public:
    CanBox(CanBoxSettings settings, Wire wire) : m_settings(std::move(settings)), m_link(std::move(wire)) {}

    // Fails when the box doesn't answer pings, and otherwise tells it the bus's speed.
    Result<void> open();
    bool isOpen() const { return m_isOpen; }
    int kilobaud() const { return m_settings.kilobaud; }
    void close();
    // So that it doesn't forget where we are. Not while it is gone. Returns whether it was told the speed
    // again, which it loses with its power.
    bool keepAlive();

    Result<void> send(const CanFrame &frame);
    // What has come since the last call. Never waits.
    std::vector<CanFrame> takeFrames();

private:
    bool isReachable() const;
    Result<void> sendSpeed();

    CanBoxSettings m_settings;
    UdpLink m_link;
    bool m_isOpen = false;
    bool m_isHeard = false, m_wasHeard = false; // since the last keep-alive, and before it
    bool m_isSpeedDue = false;
};

} // namespace chamber
