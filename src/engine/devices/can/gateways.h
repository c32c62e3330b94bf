#pragma once

#include "engine/devices/can/frametable.h"
#include "engine/devices/can/settings.h"
#include "platform/network/udpsocket.h"

#include <deque>
#include <thread>

namespace engine::devices {

struct CanTiming {
    std::chrono::milliseconds startDelay{5000};
    std::chrono::milliseconds tick{500};
    std::chrono::milliseconds keepAlive{5000};
    std::chrono::milliseconds silence{10'000}; // after which a position is inactive
};

struct CanLogEntry {
    QString text;
    bool isError = false;
};

// The gateways on the network. Three threads work for them, so that no ping or connect holds up the caller:
// one receives, one watches over them, and one sets up those of type 3. The calls are for the UI thread.
class CanGateways
{
public:
    static constexpr int batchSize = 1000;
    struct Load {
        int batch = 0; // the datagrams that were waiting at the last look
        int percent = 0;
        bool isIdle = true;
    };

    // The gateways send to the port behind their own.
    static Result<platform::UdpSocket> listenBehind(int port);

    // `udp` listens behind `port`. `tables` has one entry for each position and outlives this. `log` is
    // called on any thread.
    CanGateways(const std::vector<CanSettings> &settings, std::deque<FrameTable> &tables, int port,
                platform::UdpSocket udp, CanTiming timing, std::function<void(const CanLogEntry &)> log);

    int count() const { return int(m_positions.size()); }
    const CanSettings &settings(int position) const { return at(position).settings; }
    bool IsActive(int position) const;
    bool isConfigured(int position) const { return at(position).Configured; }
    qint64 framesDecoded() const { return m_framesDecoded; }
    Load load() const;

    // False when it is refused; it is not kept for later.
    bool SendCANmessage(int position, const CanMessage &frame);
    void announceOfflineAgain();
    std::atomic<bool> AllBoardsLost = false;

private:
    struct TCANPosData {
        TCANPosData(const CanSettings &given, FrameTable &frames) : settings(given), table(frames) {}

        const CanSettings settings;
        const quint32 address = settings.address();
        FrameTable &table;
        std::atomic<bool> Configured = false;
        std::atomic<bool> StatusAnnounced = false;
        std::atomic<quint64> LastComm = 0;
        std::atomic<bool> wasHeard = false; // since the last keep-alive check
        std::atomic<std::shared_ptr<platform::Socket>> TCPWriteSocket;
        // The watching thread's own
        bool PingStatus = false;
        int OfflineWait = 0;
    };

    const TCANPosData &at(int position) const { return m_positions.at(std::size_t(position)); }
    bool sendDatagram(const TCANPosData &position, QByteArrayView bytes);
    bool ping(const TCANPosData &position);

    void CANDataProcess(const std::stop_token &stop);
    void takeDatagram(quint32 sender, QByteArrayView bytes);

    void watch(const std::stop_token &stop);
    void keepWriteConnection(TCANPosData &position);
    void PingCANAddr(TCANPosData &position);
    void SendCANConfig(const TCANPosData &position);
    void sendKeepAlives();

    void setUpWhenAsked(const std::stop_token &stop);

    const CanTiming m_timing;
    const quint16 m_port;
    const std::function<void(const CanLogEntry &)> m_log;
    std::deque<TCANPosData> m_positions;
    platform::UdpSocket m_udp;
    std::atomic<bool> m_isSetUpDue = false;
    std::atomic<bool> m_hasToldOfPings = false;
    std::atomic<qint64> m_framesDecoded = 0;
    std::atomic<quint64> m_lastDatagram = 0;
    std::atomic<int> m_batch = 0, m_loadPercent = 0;
    std::jthread m_receiver, m_watcher, m_setter;
};

} // namespace engine::devices
