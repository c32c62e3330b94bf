#pragma once

#include "platform/network/udpsocket.h"

#include <functional>

// For devices whose replies carry no number, so that one that came late would answer the next request.
namespace platform {

void dropArrivals(UdpSocket &socket);

struct Patience {
    std::chrono::microseconds limit;
    std::chrono::microseconds look = limit; // between two questions whether to go on
    std::function<bool()> goesOn = [] { return true; };
};

// The next datagram from that address. Nothing when none of that length came in time.
std::optional<QByteArray> awaitReply(UdpSocket &socket, quint32 from, const Patience &patience,
                                     qsizetype shortest = 1);

} // namespace platform
