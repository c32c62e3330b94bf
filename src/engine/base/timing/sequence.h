#pragma once

#include "engine/base/unit.h"
#include "platform/time/sequence.h"

namespace engine::base {

using platform::paced, platform::setPace, platform::Stopwatch;

// Makes it the usual one whenever the library is attached.
Unit &paceUnit();

// A step that throws is reported, and the rest goes on.
class Sequence : public platform::Sequence
{
public:
    Sequence();
};

} // namespace engine::base
