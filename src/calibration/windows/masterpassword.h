#pragma once

#include "calibration/core/tester/tester.h"

namespace calibration {

// Asks for it, and tells when it is wrong.
bool askMasterPassword(const Tester &tester);

} // namespace calibration
