#pragma once

#include "engine/base/events/sysevents.h"

#include <QLoggingCategory>

namespace engine::remote {

Q_DECLARE_LOGGING_CATEGORY(lcRemote)

// The numbers by which system event 102 names a routine.
namespace Place {
enum : int { StartTvkNet = 1310, Request = 1311, ServiceTimer = 1312, DirectMode = 1313, TvkNetSetup = 1314 };
}

namespace ProfileSlot {
enum : int { ServiceTimer = 75, Udp = 76, Tcp = 77, Json = 78, Dispatch = 79 };
}

// That a client, or its silence, has stopped the channel.
void reportStop(int channel);

} // namespace engine::remote
