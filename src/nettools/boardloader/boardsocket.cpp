#include "nettools/boardloader/boardsocket.h"

namespace boardloader {
namespace {

using namespace std::chrono;

Q_LOGGING_CATEGORY(lcFrames, "trevik.boardloader.frames", QtInfoMsg)

constexpr int longestReply = 512;
constexpr microseconds stopCheck = 50ms;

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
    std::array<char, longestReply> old;
    while (m_socket.receive(old, 0us).value_or(std::nullopt)) {
    }
    m_board = board.address;
    qCDebug(lcFrames) << "to" << platform::endpointText(board) << frame.toByteArray().toHex(' ');
    if (const Result<void> sent = m_socket.sendTo(board, frame); !sent)
        qCWarning(lcFrames).noquote() << sent.error();
}

std::optional<QByteArray> BoardSocket::receive(steady_clock::time_point deadline, const std::stop_token &stop)
{
    std::array<char, longestReply> buffer;
    microseconds left;
    do {
        left = std::max(0us, duration_cast<microseconds>(deadline - steady_clock::now()));
        const auto datagram = m_socket.receive(buffer, std::min(left, stopCheck)).value_or(std::nullopt);
        if (datagram && datagram->size > 0 && datagram->from.address == m_board)
            return QByteArray(buffer.data(), datagram->size);
    } while (left > 0us && !stop.stop_requested());
    return std::nullopt;
}

} // namespace boardloader
