#pragma once

#include "records/forward.h"

// The configuration of a tester that nobody has calibrated yet.
namespace formats {

// 256 on system types 1 and 2, 32 on type 3, otherwise 8.
int positionsPerBoard(int systemType);

records::ChParm defaultChannel(int channel);
records::ExtParam defaultExtension(int systemType, int channel);
records::BrdTypeStruct defaultBoard(int systemType, int board);
void setDefaultUserTimes(records::BrdTypeStruct &board);

// For a board with one current range.
records::CdParm withEqualRanges(records::CdParm side);

} // namespace formats
