#pragma once

#include "engine/base/unit.h"

// The ports through which outside programs watch and drive the tester. CloseTvkNet is an export.
namespace engine::remote {

Unit &serverUnit();

// A port that can't be had is logged; the others open all the same.
void StartTvkNet();

bool isServingRequest();

// Whether anything has arrived at any port since the reset.
void ResetRxMsgCheck();
bool RxMsgCheck();

} // namespace engine::remote
