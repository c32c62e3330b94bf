#pragma once

#include "engine/devices/can/settings.h"

#include <chrono>
#include <stop_token>

namespace engine::devices {

inline constexpr std::chrono::milliseconds gatewayConnectLimit{1000};

// Tells a gateway of type 3 where to send its frames and how fast its bus is, with `pause` before each
// command, and restarts it. It gives up at a refusal or a time-out. Takes seconds: not for the UI thread.
void setUpTcpGateway(const CanSettings &settings, std::chrono::milliseconds pause,
                     const std::stop_token &stop);

} // namespace engine::devices
