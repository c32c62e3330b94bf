#pragma once

#include "calibration/windows/tab.h"

namespace calibration {

// "Verification Settings": the points and criteria of every verification, and what they make of the stored
// ones.
Tab *makeVerificationTab(Session &session);

} // namespace calibration
