#include "engine/devices/smb4/link/receiver.h"

#include "engine/exec/userlibs/scanlibraries.h"
#include "platform/bytes.h"
#include "platform/time/datetime.h"

namespace engine::devices::smb4 {

Q_LOGGING_CATEGORY(lcSmb4, "engine.smb4", QtInfoMsg)

namespace {

using platform::valueAt;

constexpr std::chrono::milliseconds longestWait(50);
constexpr qint32 firstPluginFailure = 3;

void handleScan(TSMB4PosStatus &position, Place place, QByteArrayView data)
{
    using Route = TSMB4PosStatus::Route;
    qsizetype bytesForPlugin = 0;
    const Route route = position.routeScan(bytesForPlugin);
    if (route == Route::Drop)
        return;

    auto scan = valueAt<TSMB4ScanData>(data);
    qsizetype rawBytes = data.size() - qsizetype(sizeof scan.ClientInfo);
    if (route == Route::ThroughPlugin) {
        exec::TSMB4ScanDataRaw processed;
        if (exec::QSCIProcessScannedData(place.board, place.position, scan.RawData, processed)
            < firstPluginFailure) {
            scan.RawData = processed;
            rawBytes = rawBytes >= bytesForPlugin ? rawScanBytes : 0;
        } else {
            position.notePluginFailed();
        }
    }
    position.StoreScanData(scan, rawBytes);
}

void handleForPosition(ServerBoard &board, Place place, MessageType type, QByteArrayView data)
{
    TSMB4PosStatus &position = board.positions[place.position];
    if (type == MessageType::Scan) {
        board.noteReceived(ServerBoard::Pings);
        return handleScan(position, place, data);
    }
    if (type >= MessageType::ReadReply && type <= MessageType::LastReceipt)
        board.noteReceived(ServerBoard::Commands);
    if (type == MessageType::ReadReply)
        position.StoreReadReply(data);
    else if (type == MessageType::WriteReply)
        position.StoreWriteReply(valueAt<quint8>(data));
}

void handleForServer(ServerBoard &board, MessageType type, QByteArrayView data)
{
    board.noteReceived(ServerBoard::Commands);
    if (type != MessageType::ControlData) {
        qCDebug(lcSmb4) << "SMB4 Unknown COMM message" << int(type);
        return;
    }
    const auto control = valueAt<TCtrlData>(data);
    board.changeIdentity([&](BoardIdentity &identity) {
        identity.minor = quint8(control.minor_version);
        identity.major = quint8(control.major_version);
        identity.controlDataTime = platform::now();
    });
}

} // namespace

void handleDatagram(ServerBoard &board, int index, QByteArrayView datagram)
{
    if (datagram.size() < qsizetype(sizeof(TLanMsg)))
        return;
    const auto head = valueAt<TLanMsg>(datagram);
    const QByteArrayView data = datagram.sliced(sizeof head);
    if (head.msg_dest < positionsPerBoard) {
        handleForPosition(board, {index, head.msg_dest}, head.msg_type, data);
    } else if (head.msg_dest == serverAddress) {
        handleForServer(board, head.msg_type, data);
    } else if (head.msg_dest == bootLoaderAddress) {
        board.noteReceived(ServerBoard::Commands);
        if (head.msg_type == MessageType::Ping) {
            board.markUnreachable();
            board.SMB4BoardState = BoardState::InBootLoader;
        }
    }
}

Receiver::Receiver(platform::Socket &socket, ServerBoards &boards)
    : m_socket(socket),
      m_boards(boards),
      m_handler([this](const std::stop_token &stop) { handle(stop); }),
      m_listener([this](const std::stop_token &stop) { listen(stop); })
{}

void Receiver::listen(const std::stop_token &stop)
{
    while (!stop.stop_requested()) {
        Slot &slot = m_ring[m_writePtr];
        const auto datagram = m_socket.receive(slot.RxMsg, longestWait);
        if (!datagram)
            std::this_thread::sleep_for(longestWait);
        if (!datagram || !*datagram)
            continue;
        slot.RxLen = (*datagram)->size;
        slot.RxAddr = (*datagram)->from.address;

        std::unique_lock lock(m_mutex);
        if (const int next = (m_writePtr + 1) % ringSlots; next != m_readPtr)
            m_writePtr = next;
        else
            qCDebug(lcSmb4) << (next == 0 ? "SMB4 Buffer full A" : "SMB4 Buffer full B");
        lock.unlock();
        m_arrived.notify_one();
    }
}

void Receiver::handle(const std::stop_token &stop)
{
    std::unique_lock lock(m_mutex);
    while (m_arrived.wait(lock, stop, [this] { return m_readPtr != m_writePtr; }) && !stop.stop_requested()) {
        const Slot &slot = m_ring[m_readPtr];
        lock.unlock();
        const auto sender = std::ranges::find_if(m_boards, [&](const ServerBoard &board) {
            return board.address.ControllerSockAddr
                   && board.address.ControllerSockAddr->address == slot.RxAddr;
        });
        if (sender != m_boards.end()) {
            const QByteArrayView datagram(slot.RxMsg.data(), slot.RxLen);
            handleDatagram(*sender, int(sender - m_boards.begin()), datagram);
            m_handled += valueAt<TLanMsg>(datagram).msg_type == MessageType::Scan;
        }
        lock.lock();
        m_readPtr = (m_readPtr + 1) % ringSlots;
    }
}

} // namespace engine::devices::smb4
