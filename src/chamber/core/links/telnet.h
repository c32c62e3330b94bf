#pragma once

#include "chamber/core/links/tcplink.h"

namespace chamber {

// Takes a reply on a Telnet connection: what the peer negotiates is answered as by a dumb terminal, and is no
// part of the reply.
TakeReply overTelnet(TcpLink &link, TakeReply take);

} // namespace chamber
