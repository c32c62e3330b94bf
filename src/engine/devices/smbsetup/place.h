#pragma once

#include "records/smartbattery/scans.h"

namespace engine::devices::smb {

// A battery's place; both count from 0, and only smart-battery boards count.
struct Place {
    int board = 0;
    int position = 0;
    auto operator<=>(const Place &) const = default;
};

// In a list of all positions of all boards.
constexpr Place placeOfRow(int row)
{
    return {row / records::smbPositionsPerBoard, row % records::smbPositionsPerBoard};
}

} // namespace engine::devices::smb
