#pragma once

#include "calibration/core/tester/tester.h"

namespace calibration {

// Asks for it, and tells when it is wrong.
bool givesMasterPassword(const Tester &tester);

} // namespace calibration
