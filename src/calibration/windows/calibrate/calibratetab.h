#pragma once

#include "calibration/windows/tab.h"

class QMenu;

namespace calibration {

// "Calibrate": starts runs and shows them.
Tab *makeCalibrateTab(Session &session);

void addRunActions(QMenu &options, Session &session);

} // namespace calibration
