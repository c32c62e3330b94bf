#pragma once

#include "engine/base/unit.h"

// The lamps and horn that some laboratories wire to the auxiliary boards, and the list of what set them off.
namespace engine::watchdogs {

Unit &stackLightUnit();

void InitStackLight(); // starts its timer on a tester that has one
void stackLightTick();
void muteStackLight();

} // namespace engine::watchdogs
