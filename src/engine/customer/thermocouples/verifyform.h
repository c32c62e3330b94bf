#pragma once

#include "engine/base/unit.h"

// The window of the thermocouple bench. Closing it ends the program.
namespace engine::customer {

Unit &verificationUnit();

void startVerification();
void verificationTick();

} // namespace engine::customer
