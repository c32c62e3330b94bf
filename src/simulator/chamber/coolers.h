#pragma once

#include "simulator/can/gateway.h"

namespace simulator {

// Puts coolers on the gateway's bus, which report their temperatures and obey control frames, in the coding
// of the controller's standard CAN profile.
void addCoolers(CanGateway &gateway, int count);

} // namespace simulator
