/*
 * Creates the board settings page, which callers know only as a Tab.
 */
#pragma once

#include "calibration/windows/tab.h"

namespace calibration {

Tab *makeBoardTab(Session &session);

} // namespace calibration
