#pragma once

#include "engine/instruments/scheduler/driver.h"

#include <memory>

namespace engine::instruments {

// Null for a unit that can't be driven.
std::unique_ptr<FraDriver> makeDriver(FraSettings &settings, int FRANum);

} // namespace engine::instruments
