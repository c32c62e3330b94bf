#pragma once

#include "records/remote/message.h"

// What System.ini says of the server. Each value is written back, so that whoever looks finds the keys.
namespace engine::remote {

struct Ports {
    int udp = records::remote::defaultUdpPort;
    int tcp = records::remote::defaultTcpPort;
    int json = records::remote::defaultJsonPort;
};

Ports ReadPortSettings();
int readWatchdogSeconds(); // of the direct mode; 0 for none

} // namespace engine::remote
