#pragma once

#include "records/channel.h"

// Where a channel's record keeps the constants of each current range. Ranges count from 1; 4 is the largest.
namespace metrology {

inline constexpr int fullRange = 4;

enum class Direction { Charge, Discharge };

inline auto &sideOf(auto &channel, Direction direction)
{
    return direction == Direction::Charge ? channel.chg : channel.dis;
}

struct PairFields {
    float records::CdParm::*slope;
    float records::CdParm::*offset;
};

PairFields measuredFields(int range);
PairFields outputFields(int range);

// Imax over the full scale of the range; 0 in a record that lacks it.
double ratioOf(const records::CdParm &side, int range);
// In amperes. The charge side's ratio serves both directions.
double rangeFullScale(const records::TVBChParm &channel, Direction direction, int range);

} // namespace metrology
