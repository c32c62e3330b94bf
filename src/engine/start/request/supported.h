#pragma once

#include "engine/start/request/objection.h"

// The one gate for the equipment that the test start can't serve. A test never runs without something that
// was asked for. The steps of the procedure have their gate in preparation/supported.h.
namespace engine::start {

Checked checkSupported(const StartRequest &request);

} // namespace engine::start
