#pragma once

#include "calibration/tests/core/bench.h"
#include "records/position.h"

namespace test {

inline void setState(CalibrationBench &bench, int channel, records::ChannelState state)
{
    must(bench.session->tester.PosData.change(channel,
                                              [&](records::PositionData &each) { each.Stat = state; }));
}

} // namespace test
