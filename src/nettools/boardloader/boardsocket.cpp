#include "nettools/boardloader/boardsocket.h"

#include "platform/network/exchange.h"

namespace boardloader {
namespace {

using namespace std::chrono;

Q_LOGGING_CATEGORY(lcFrames, "trevik.boardloader.frames", QtInfoMsg)

} // namespace

Result<BoardSocket> BoardSocket::open(quint16 port)
{
    auto socket = platform::UdpSocket::open({.port = port});
    if (!socket)
        socket = platform::UdpSocket::open();
    if (!socket)
        return failure(socket.error());
    return BoardSocket(std::move(*socket));
}

void BoardSocket::send(platform::Endpoint board, QByteArrayView frame)
{
    platform::dropArrivals(m_socket);
    m_board = board.address;
    qCDebug(lcFrames) << "to" << platform::endpointText(board) << frame.toByteArray().toHex(' ');
    if (const Result<void> sent = m_socket.sendTo(board, frame); !sent)
        qCWarning(lcFrames).noquote() << sent.error();
}

std::optional<QByteArray> BoardSocket::receive(steady_clock::time_point deadline, const std::stop_token &stop)
{
    return platform::awaitReply(m_socket, m_board,
                                {.limit = duration_cast<microseconds>(deadline - steady_clock::now()),
                                 .look = 50ms,
                                 .goesOn = [&] { return !stop.stop_requested(); }});
}

} // namespace boardloader
