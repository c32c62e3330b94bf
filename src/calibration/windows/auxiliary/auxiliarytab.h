#pragma once

#include "calibration/windows/tab.h"

namespace calibration {

// The page "Auxiliary Inputs".
Tab *makeAuxiliaryTab(Session &session);

} // namespace calibration
