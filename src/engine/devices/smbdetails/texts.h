#pragma once

#include "records/smartbattery.h"
#include "widgets/table.h"

// What the detail window says about a position of a smart-battery board of the first three generations.
namespace engine::devices {

struct SmbPlace {
    int board = 0; // counts only smart-battery boards, from 0
    int position = 0;

    static SmbPlace ofRow(int row)
    {
        return {row / records::smbPositionsPerBoard, row % records::smbPositionsPerBoard};
    }
    bool operator==(const SmbPlace &) const = default;
};

struct SmbFieldRow {
    QString designator, device, registerNumber, data, status;
};

SmbFieldRow smbDataRow(SmbPlace place, int field);
SmbFieldRow smbHeaderRow(SmbPlace place, int field);
widgets::Cell smbFieldStatusCell(const QString &status);

QString secondsSinceDataText(const records::TSMBPosStatus &status);
QString secondsSinceHeaderText(const records::TSMBPosStatus &status);
QString clientStateText(const records::TSMBPosStatus &status);
QString clientVersionsText(const records::TSMBPosStatus &status);
QString busVoltageText(const records::TSMBPosStatus &status);
QString busTemperatureText(const records::TSMBPosStatus &status);

inline constexpr int smbProgrammingSteps = 36;
// Nothing unless its module is being programmed.
std::optional<int> programmingProgress(const records::TSMBPosStatus &status);

// For the list of all positions
widgets::Cell positionStatusCell(SmbPlace place);
QString lastDataText(const records::TSMBPosStatus &status);
QString lastHeaderText(const records::TSMBPosStatus &status);

// For a data file's test information: what the module last said of itself. `board` counts from 1 here.
std::array<quint8, 9> smb3PositionStatus(int board, int position);

} // namespace engine::devices
