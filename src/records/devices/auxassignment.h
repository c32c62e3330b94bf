#pragma once

#include "records/numbers.h"

#include <array>

// Which auxiliary inputs a channel needs. They count from 1 over all boards.
namespace records {

#pragma pack(push, 1)

// Of AuxAssignment.dat: an input that the channel records.
struct AuxAssignmentEntry {
    u16 channel; // from 0
    u16 input;
};

#pragma pack(pop)

static_assert(sizeof(AuxAssignmentEntry) == 4);

// By its limits: the one that guards its cell, and the one that it records in place of a chamber's
// temperature. 0 is none.
std::array<int, 2> inputsOfLimits(const auto &channel)
{
    return {channel.chg.TempMaxChanTemp, channel.chg.GlobalAuxMonChan};
}

} // namespace records
