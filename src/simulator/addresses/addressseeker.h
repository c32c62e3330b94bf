#pragma once

#include "platform/result.h"
#include "records/devices/ipclient.h"

namespace simulator {

// Asks this machine's DHCP server, as a device does that was switched on. The answer takes some seconds.
Result<quint32> seekAddress(const records::MacAddress &mac);

} // namespace simulator
