#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

// The one gate for the equipment that the engine can't serve.
namespace engine::link {

Unit &unservedUnit();

// Fails on a tester with equipment that would be neither read nor watched.
Result<void> checkTesterIsServed();

// Tells the operator and the event log, once, what the tester's configuration asks for in vain.
void reportUnservedEquipment();

} // namespace engine::link
