#pragma once

#include "engine/base/unit.h"
#include "engine/devices/smb4/link/transport.h"

namespace engine::devices::smb4 {

struct LinkState {
    ServerBoards boards; // empty until the link is started
    std::unique_ptr<Transport>
        transport;           // null when its port could not be had, and after the link was closed
    qint64 startTime_us = 0; // 0 while the link is not running
    int pluginsAtStart = 0;  // that were to be loaded again
};

Unit &linkUnit();
LinkState &linkState();

// Null for what doesn't exist.
ServerBoard *serverBoard(int board);
TSMB4PosStatus *positionStatus(Place place);

// Leads every position to scanning its list.
void SuperviseScans();
// At the link's start.
bool isCheckingFirmware();
// Past the queue, and only during the firmware check.
bool RequestCtrlDataDirect(int board);

} // namespace engine::devices::smb4
