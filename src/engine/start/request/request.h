#pragma once

#include "engine/base/neighbours/startrequest.h"

namespace engine::start {

// Checks the request and leaves each channel concerned in state Start, for NewSentStartMsg to take it from
// there. It uses up the front end's advanced start record, also when it refuses.
StartResult StartTestOnChannels(StartRequest request);

} // namespace engine::start
