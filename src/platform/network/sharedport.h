#pragma once

#include "platform/network/socket.h"

namespace platform {

// A datagram socket that hears this device only, whatever port it sends from. Others, in other programs too,
// may have the same local port for devices of their own: several of a kind often answer to one port number.
SocketResult<Socket> openSharedPort(quint16 localPort, Endpoint peer);

// The address of this machine that faces the device: it may be free where a simulated device has the port.
SocketResult<quint32> ownAddressTowards(Endpoint peer);

} // namespace platform
