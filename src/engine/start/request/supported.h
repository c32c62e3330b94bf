#pragma once

#include "engine/start/request/request.h"
#include "platform/result.h"

// The one gate for the kinds of start and the equipment that the test start can't serve. A test never runs
// without something that was asked for. The steps of the procedure have their gate in compiler/supported.h.
namespace engine::start {

Result<void> checkSupported(const StartRequest &request);
Result<void> checkSupported(int channel);

} // namespace engine::start
