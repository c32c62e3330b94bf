/*
 * Clears a UDP socket of what it still holds, and waits for one device's reply in short looks,
 * between which the caller may give up.
 */
#include "platform/network/exchange.h"

namespace platform {

using namespace std::chrono;

void dropArrivals(UdpSocket &socket)
{
    constexpr int most = 1024; // of a device that never stops
    // One byte will do, since the rest of a longer datagram is discarded with the read.
    std::array<char, 1> buffer;
    for (int count = 0; count < most && socket.receive(buffer, 0us).value_or(std::nullopt); ++count) {
    }
}

std::optional<QByteArray> awaitReply(UdpSocket &socket, quint32 from, const Patience &patience,
                                     qsizetype shortest)
{
    constexpr int longest = 4096;
    std::array<char, longest> buffer;
    for (const auto end = steady_clock::now() + patience.limit;;) {
        // At 0 the socket is still read once more, so a limit of 0 takes what is already there.
        const auto left = std::max(0us, duration_cast<microseconds>(end - steady_clock::now()));
        const auto datagram = socket.receive(buffer, std::min(left, patience.look)).value_or(std::nullopt);
        if (datagram && datagram->from.address == from && datagram->size >= shortest)
            return QByteArray(buffer.data(), datagram->size);
        if (left == 0us || !patience.goesOn())
            return std::nullopt;
    }
}

} // namespace platform
