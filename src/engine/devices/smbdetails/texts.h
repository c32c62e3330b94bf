#pragma once

#include "engine/devices/smbdetails/readingswindow.h"

// What the detail window says about a position of a smart-battery board of the first three generations.
namespace engine::devices {

using SmbPlace = smb::Place;

smb::FieldReading smbDataRow(SmbPlace place, int field);
smb::FieldReading smbHeaderRow(SmbPlace place, int field);

QString secondsSinceDataText(const records::TSMBPosStatus &status);
QString secondsSinceHeaderText(const records::TSMBPosStatus &status);
QString clientStateText(const records::TSMBPosStatus &status);
QString clientVersionsText(const records::TSMBPosStatus &status);
QString busVoltageText(const records::TSMBPosStatus &status);
QString busTemperatureText(const records::TSMBPosStatus &status);

// Nothing unless its module is being programmed.
std::optional<int> programmingProgress(const records::TSMBPosStatus &status);

// For the list of all positions
widgets::Cell positionStatusCell(SmbPlace place);
QString lastDataText(const records::TSMBPosStatus &status);
QString lastHeaderText(const records::TSMBPosStatus &status);

// For a data file's test information: what the module last said of itself. `board` counts from 1 here.
std::array<quint8, 9> smb3PositionStatus(int board, int position);

} // namespace engine::devices
