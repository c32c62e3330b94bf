#pragma once

#include "calibration/windows/tab.h"

namespace calibration {

// "Calibration Settings": the equipment, and how a run is made with it.
Tab *makeEquipmentTab(Session &session);

} // namespace calibration
