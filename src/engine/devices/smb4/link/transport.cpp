#include "engine/devices/smb4/link/transport.h"

#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/link/boardsender.h"
#include "net/addresses.h"

namespace engine::devices::smb4 {
namespace {

constexpr int receiveBufferBytes = 16 << 20;
constexpr qint64 cycleMs = 20;

} // namespace

Result<std::unique_ptr<Transport>> Transport::open(quint16 port, ServerBoards &boards)
{
    auto socket = platform::Socket::open(platform::Socket::Kind::Udp);
    const auto bound = socket.and_then([&](platform::Socket &opened) { return opened.bind({.port = port}); });
    if (!bound)
        return failure(
            QString("%1\nNo smart battery is read, since UDP port %2 (ListenPortSMB4 in System.ini) "
                    "can't be opened: %3.")
                .arg(bound.error().number())
                .arg(port)
                .arg(bound.error().reason()));
    socket->setReceiveBuffer(receiveBufferBytes);
    return std::make_unique<Transport>(std::move(*socket), boards);
}

Transport::Transport(platform::Socket socket, ServerBoards &boards)
    : m_socket(std::move(socket)),
      m_boards(boards),
      m_receiver(m_socket, boards),
      m_sender([this](const std::stop_token &stop) { send(stop); })
{}

void Transport::SendToController(ServerBoard &board, const TSMB4CMD &command)
{
    // Before sending, or a quick answer would look older than its question.
    board.noteSent(command.CMD == MessageType::Ping ? ServerBoard::Pings : ServerBoard::Commands);
    const QByteArray datagram = datagramOf(command);
    qCDebug(lcSmb4) << "to" << board.address.IP << datagram.toHex(' ');
    if (board.address.ControllerSockAddr)
        std::ignore = m_socket.sendTo(*board.address.ControllerSockAddr, datagram);
}

void Transport::send(const std::stop_token &stop)
{
    const auto log = [this](const QString &text) {
        if (logsSender)
            m_log.write(text);
    };
    std::vector<BoardSender> senders;
    for (ServerBoard &board : m_boards) {
        senders.emplace_back(
            board, int(senders.size()),
            BoardSender::Means{
                .send = [this, &board](const TSMB4CMD &command) { SendToController(board, command); },
                .answersEcho =
                    [&board] { return board.address.ControllerSockAddr && net::PingHost(board.address.IP); },
                .log = log});
    }
    while (!stop.stop_requested()) {
        const qint64 start = base::PerfCounterMs();
        log(": Thread Executed");
        for (BoardSender &sender : senders)
            sender.serve(base::PerfCounterMs());
        platform::sleepMs(std::max<qint64>(1, cycleMs - (base::PerfCounterMs() - start)));
    }
}

} // namespace engine::devices::smb4
