#include "engine/devices/can/gateways.h"

#include "engine/base/events/safemessage.h"
#include "engine/devices/can/tcpsetup.h"
#include "platform/network/hosts.h"
#include "platform/oneof.h"
#include "platform/time/clock.h"
#include "platform/time/ticker.h"

namespace engine::devices {
namespace {

using namespace std::chrono_literals;
using platform::Socket;
using platform::tick64;

constexpr quint16 framePort = 10003;
constexpr int receiveBufferBytes = 4 << 20;
constexpr int longestDatagram = 100, acknowledgementSize = 2;
constexpr int missedPingsAllowed = 2;
constexpr auto pingWait = 10ms;
constexpr quint64 idleAfterMs = 2000;

// Discards what the gateway has sent.
bool discardWhileConnected(Socket &socket)
{
    constexpr int mostReads = 100;
    std::array<char, 4096> buffer;
    for (int read = 0; read < mostReads; ++read) {
        const auto received = socket.receive(buffer);
        if (!received || !*received || (*received)->size == 0)
            return received && !*received;
    }
    return true;
}

} // namespace

Result<platform::UdpSocket> CanGateways::listenBehind(int port)
{
    if (port <= 0 || port >= std::numeric_limits<quint16>::max())
        return failure(QString("%1 is no port for them.").arg(port));
    return platform::UdpSocket::open({.port = quint16(port + 1)});
}

CanGateways::CanGateways(const std::vector<CanSettings> &settings, std::deque<FrameTable> &tables, int port,
                         platform::UdpSocket udp, CanTiming timing,
                         std::function<void(const CanLogEntry &)> log)
    : m_timing(timing), m_port(quint16(port)), m_log(std::move(log)), m_udp(std::move(udp))
{
    for (const CanSettings &position : settings)
        m_positions.emplace_back(position, tables.at(m_positions.size()));
    m_udp.setReceiveBuffer(receiveBufferBytes);
    m_receiver = std::jthread(std::bind_front(&CanGateways::CANDataProcess, this));
    m_watcher = std::jthread(std::bind_front(&CanGateways::watch, this));
    m_setter = std::jthread(std::bind_front(&CanGateways::setUpWhenAsked, this));
}

bool CanGateways::IsActive(int position) const
{
    const quint64 heard = at(position).LastComm;
    return heard != 0 && tick64() - heard < quint64(m_timing.silence.count());
}

CanGateways::Load CanGateways::load() const
{
    const quint64 heard = m_lastDatagram;
    return {m_batch, m_loadPercent, tick64() - heard > idleAfterMs};
}

bool CanGateways::SendCANmessage(int position, const CanMessage &frame)
{
    constexpr int refusingTypes[] = {-2, -4};
    if (frame.length > frame.data.size() || position < 0 || position >= count())
        return false;
    const TCANPosData &gateway = at(position);
    if (gateway.settings.CAN_Type == CanSettings::Udp)
        return sendDatagram(gateway, canFrameText(frame));
    if (gateway.settings.CAN_Type != CanSettings::Tcp)
        return std::ranges::count(refusingTypes, gateway.settings.CAN_Type) == 0;

    const std::shared_ptr<Socket> connection = gateway.TCPWriteSocket;
    const bool isSent = connection && connection->send(canFrameText(frame) + '\0', 0ms);
    if (connection && !isSent)
        connection->shutDown(); // no frame may follow half of one
    return isSent;
}

void CanGateways::announceOfflineAgain()
{
    for (TCANPosData &position : m_positions)
        position.StatusAnnounced = false;
}

bool CanGateways::sendDatagram(const TCANPosData &position, QByteArrayView bytes)
{
    return m_udp.sendTo({position.address, m_port}, bytes).has_value();
}

// A ping that we may not send says nothing against the gateway.
bool CanGateways::ping(const TCANPosData &position)
{
    const Result<bool> answered = platform::echo(position.address, pingWait);
    if (!answered && !m_hasToldOfPings.exchange(true))
        base::ShowSafeMessage("A CAN gateway that goes offline will not be set up again. "
                              + answered.error());
    return answered.value_or(true);
}

void CanGateways::CANDataProcess(const std::stop_token &stop)
{
    std::array<char, longestDatagram> buffer;
    qint64 sampleStart = platform::counter(), busy = 0;
    while (!stop.stop_requested()) {
        auto datagram = m_udp.receive(buffer, 50ms).value_or(std::nullopt);
        const qint64 woken = platform::counter();
        int batch = 0;
        while (datagram) {
            takeDatagram(datagram->from.address, {buffer.data(), datagram->size});
            datagram = ++batch < batchSize ? m_udp.receive(buffer, 0ms).value_or(std::nullopt) : std::nullopt;
        }
        m_batch = batch;

        const qint64 now = platform::counter();
        busy += now - woken;
        if (now - sampleStart >= platform::counterFrequency)
            m_loadPercent = int(100 * std::exchange(busy, 0) / (now - std::exchange(sampleStart, now)));
    }
}

void CanGateways::takeDatagram(quint32 sender, QByteArrayView bytes)
{
    const quint64 now = m_lastDatagram = tick64();
    const auto position = std::ranges::find(m_positions, sender, &TCANPosData::address);
    if (position == m_positions.end() || bytes.isEmpty())
        return;
    if (bytes.size() == acknowledgementSize) {
        if (!position->Configured.exchange(bytes == QByteArrayView("OK")))
            m_log({"config. ack. received from CAN @ " + platform::addressText(sender)});
        return;
    }
    if (platform::isOneOf(position->settings.CAN_Type, CanSettings::Udp, CanSettings::Tcp)) {
        if (const auto frame = ParseCANFrame(bytes)) {
            position->table.store(*frame, now);
            ++m_framesDecoded;
        }
    }
    position->LastComm = now;
    position->wasHeard = true;
}

void CanGateways::watch(const std::stop_token &stop)
{
    quint64 lastKeepAlive = 0;
    for (std::size_t round = 0; platform::sleepUnlessStopped(m_timing.tick, stop); ++round) {
        for (TCANPosData &position : m_positions) {
            if (position.settings.CAN_Type == CanSettings::Tcp && !stop.stop_requested())
                keepWriteConnection(position);
        }
        PingCANAddr(m_positions[round % m_positions.size()]);
        if (tick64() - lastKeepAlive >= quint64(m_timing.keepAlive.count())) {
            sendKeepAlives();
            lastKeepAlive = tick64();
        }
    }
}

void CanGateways::keepWriteConnection(TCANPosData &position)
{
    if (const std::shared_ptr<Socket> open = position.TCPWriteSocket; open && discardWhileConnected(*open))
        return;
    position.TCPWriteSocket = std::shared_ptr<Socket>();
    auto socket = Socket::open(Socket::Kind::Tcp);
    if (socket && ping(position) && socket->connect({position.address, framePort}, gatewayConnectLimit))
        position.TCPWriteSocket = std::make_shared<Socket>(std::move(*socket));
}

void CanGateways::PingCANAddr(TCANPosData &position)
{
    position.PingStatus = ping(position);
    position.OfflineWait = position.PingStatus ? 0 : std::min(position.OfflineWait, missedPingsAllowed) + 1;
    // It may have restarted between two pings, and lost its bit rate. For a silent bus once is enough.
    const auto silence = quint64(m_timing.silence.count());
    if (quint64 heard = position.LastComm; position.settings.CAN_Type == CanSettings::Udp && heard != 0
                                           && tick64() - heard >= silence
                                           && position.LastComm.compare_exchange_strong(heard, 0))
        position.Configured = false;
    if (position.PingStatus && !position.Configured)
        SendCANConfig(position);
    if (position.OfflineWait <= missedPingsAllowed)
        return;
    position.Configured = false;
    position.TCPWriteSocket = std::shared_ptr<Socket>(); // or its writes would pile up until it is back
    if (!position.StatusAnnounced.exchange(true))
        m_log({QString("CAN Device @ %1 is offline.").arg(position.settings.IP)});
}

void CanGateways::SendCANConfig(const TCANPosData &position)
{
    if (position.settings.CAN_Type == CanSettings::Tcp)
        m_isSetUpDue = true;
    else if (position.settings.CAN_Type == CanSettings::Udp
             && sendDatagram(position, QByteArray("P1") + position.settings.bitRateDigit() + '\r' + '\0'))
        m_log({"sent configuration to CAN @ " + position.settings.IP});
}

void CanGateways::sendKeepAlives()
{
    for (TCANPosData &position : m_positions) {
        if (!position.wasHeard.exchange(false) && !AllBoardsLost && position.PingStatus
            && position.settings.CAN_Type == CanSettings::Udp)
            sendDatagram(position, QByteArray(" ") + '\0');
    }
}

void CanGateways::setUpWhenAsked(const std::stop_token &stop)
{
    while (platform::sleepUnlessStopped(m_timing.tick, stop)) {
        if (!m_isSetUpDue)
            continue;
        for (const TCANPosData &position : m_positions) {
            if (position.settings.CAN_Type == CanSettings::Tcp && !position.Configured
                && !stop.stop_requested() && ping(position))
                setUpTcpGateway(position.settings, m_timing.tick, stop);
        }
        m_isSetUpDue = false;
    }
}

} // namespace engine::devices
