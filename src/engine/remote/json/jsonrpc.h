#pragma once

#include "engine/remote/server/protocol.h"

namespace engine::remote::json {

// JSON-RPC 2.0: one arrival is one call of the method "TvkNet".
const Protocol &protocol();

} // namespace engine::remote::json
