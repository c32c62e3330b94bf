/*
 * Declares the builder of a channel's tile and the time format that the main screen shares.
 */
#pragma once

#include "engine/customer/vesk/station.h"
#include "widgets/views/tilegrid.h"

namespace engine::customer::vesk {

widgets::Tile channelTile(const Station &station, int channel);

QString durationText(double seconds); // "HH:MM:SS"

} // namespace engine::customer::vesk
