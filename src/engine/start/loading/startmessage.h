#pragma once

#include "engine/base/unit.h"

// NewSentStartMsg, an export, turns the channels in state Start into running tests.
namespace engine::start {

Unit &startMessageUnit();

} // namespace engine::start
