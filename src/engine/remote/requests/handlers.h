#pragma once

#include "engine/remote/requests/exchange.h"
#include "records/remote/message.h"

#include <span>

namespace engine::remote {

// What holds before a handler is called, beyond the admission. Where one of the first two fails, the reply is
// the echo.
enum Rule : unsigned {
    OneChannel = 1, // the request's channel exists
    FullAccess = 2, // to the request's channel
    FeedsWatchdog = 4,
};

inline constexpr unsigned readsChannel = OneChannel | FeedsWatchdog;
inline constexpr unsigned changesChannel = OneChannel | FullAccess | FeedsWatchdog;

struct Handler {
    Request request;
    void (*serve)(Exchange &);
    unsigned rules = 0;
};

using Handlers = std::span<const Handler>;

// Answers a start, a reset or a resume as where the channel doesn't allow it.
void refuseCommand(Exchange &exchange);

Handlers systemHandlers();
Handlers listingHandlers();
Handlers transferHandlers();
Handlers channelInfoHandlers();
Handlers statusHandlers();
Handlers commandHandlers();
Handlers startHandlers();
Handlers startDataHandlers();
Handlers batteryHandlers();

} // namespace engine::remote
