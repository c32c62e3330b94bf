#pragma once

#include "engine/devices/smbdetails/readingswindow.h"

// What the readings window says about a position of an SMB4 board.
namespace engine::dialogs {

struct Smb4Readings {
    std::vector<devices::smb::FieldReading> data, header;
    QString clientStatus, versions, busVoltage, sinceData, sinceHeader;
};

Smb4Readings smb4ReadingsOf(devices::smb::Place place);
devices::smb::PositionSummary smb4SummaryOf(devices::smb::Place place);

} // namespace engine::dialogs
