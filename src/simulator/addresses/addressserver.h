#pragma once

#include "platform/processes/requests.h"
#include "records/devices/ipclient.h"

#include <vector>

namespace simulator {

// A device at `address` whose MAC ends in its board address.
records::TClient ipClient(records::ClientKind kind, int boardAddress, quint32 address);

// Answers the engine in the place of the DHCP server, for as long as the result lives.
Result<platform::RequestServer> serveAddresses(std::vector<records::TClient> clients);

} // namespace simulator
