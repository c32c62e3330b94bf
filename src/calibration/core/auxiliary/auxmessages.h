#pragma once

#include "boards/frame.h"

namespace calibration {

// Switches one panel of an auxiliary board. What the panel measures is the board's own business: the layouts
// of its settings aren't known.
boards::MsgType panelRequest(int board, int panel, bool on);

} // namespace calibration
