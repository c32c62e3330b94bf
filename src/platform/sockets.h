#pragma once

#include "platform/posix.h"
#include "platform/udpsocket.h"

#include <netinet/in.h>
#include <sys/socket.h>

// What the sockets of the platform layer share. Nobody outside it includes this.
namespace platform::posix {

struct SocketAddress : sockaddr_in {
    SocketAddress(Endpoint endpoint = {})
        : sockaddr_in{AF_INET, htons(endpoint.port), {htonl(endpoint.address)}, {}}
    {}

    Endpoint endpoint() const { return {ntohl(sin_addr.s_addr), ntohs(sin_port)}; }
    sockaddr *raw() { return reinterpret_cast<sockaddr *>(this); }

    socklen_t length = sizeof(sockaddr_in);
};

inline Descriptor openSocket(int type, int protocol = 0)
{
    return Descriptor(::socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, protocol));
}

inline bool setOption(int socket, int level, int option, int value)
{
    return ::setsockopt(socket, level, option, &value, sizeof value) == 0;
}

inline Endpoint localEndpointOf(int socket)
{
    SocketAddress address;
    ::getsockname(socket, address.raw(), &address.length);
    return address.endpoint();
}

} // namespace platform::posix
