#pragma once

#include "calibration/core/tester/tester.h"

// The current ranges that a channel's board has. Range 4, the largest, is there in any case.
namespace calibration {

inline constexpr int fullRange = 4;

enum SpecialRange { NormalRanges = 0, DualRange = 1, TripleRange = 2, HyperSwitch = 4 };

// By range number; 0 is not used.
using Ranges = std::array<bool, fullRange + 1>;

// Whose maximum is shown and typed.
Ranges shownRanges(int systemType, const records::BrdTypeStruct &board);
// In which the channel can be run.
Ranges usableRanges(int systemType, const records::BrdTypeStruct &board);

double ratioOf(const records::CdParm &side, int range);
void setRatio(records::CdParm &side, int range, double ratio);

// In amperes. The charge side's ratio serves both directions.
double rangeMaximum(const records::ChParm &channel, bool charges, int range);

} // namespace calibration
