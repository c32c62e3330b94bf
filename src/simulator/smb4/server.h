#pragma once

#include "simulator/common/peer.h"
#include "simulator/smb4/bootloader.h"

#include <map>

namespace simulator {

// An SMB4 server board at 192.168.126.(number + 1), with a smart battery on each of its twelve positions.
// It sends its scans to whoever spoke to it last.
class Smb4Server : public Peer
{
public:
    struct Position {
        Position();
        void setWord(int reg, quint16 value);

        std::map<int, QByteArray> registers; // of the device at 0x16; one that is missing can't be read
        bool isConnected = true;
        bool keepsWrites = true;
        int writes = 0;

        QByteArray scanList; // its entries, as they came
        bool isScanning = false;
        QByteArray lastRead;
    };

    explicit Smb4Server(int number = 0);

    // How many messages of this type it has heard.
    int heard(int type) const { return m_heard.contains(type) ? m_heard.at(type) : 0; }
    qint64 scansSent() const { return m_scansSent; }

    std::array<Position, 12> positions;
    Smb4BootLoader bootLoader;
    std::chrono::microseconds scanPeriod{100'000}; // 0: no scans
    qsizetype longestScan = 2048;                  // datagrams are cut to this

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void tick() override;
    Clock::duration timeToTick() const override;
    void restart() override;

    bool sendsScans() const { return m_tester && !bootLoader.isRunning && scanPeriod.count() > 0; }
    QByteArray servePosition(quint16 number, int type, QByteArrayView data);

    std::optional<platform::Endpoint> m_tester;
    Clock::time_point m_nextScan;
    std::map<int, int> m_heard;
    qint64 m_scansSent = 0;
};

using SimulatedSmb4Server = NetworkedPeer<Smb4Server>;

} // namespace simulator
