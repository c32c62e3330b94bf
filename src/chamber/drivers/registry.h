#pragma once

#include "chamber/core/driver.h"

namespace chamber {

// Null for a type without a driver.
std::unique_ptr<Driver> makeDriver(int type, const Setup &setup);

} // namespace chamber
