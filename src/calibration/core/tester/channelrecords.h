/*
 * Keeps one channel's records as they were at construction, with the tester's system type, so
 * later changes in the tester's tables don't show here; source() bundles them for a calibration.
 */
#pragma once

#include "calibration/core/tester/tester.h"
#include "metrology/calblock.h"
#include "records/channel.h"
#include "records/position.h"

namespace calibration {

// What the functions for calibrations take of a channel.
class ChannelRecords
{
public:
    ChannelRecords(const Tester &tester, int channel);

    metrology::CalibrationSource source() const { return {m_systemType, channel, ext, board, m_position}; }

    records::TVBChParm channel{};
    records::TVBExtParam ext{};
    records::TVBBrdTypeStruct board{};

private:
    int m_systemType;
    records::VBPositionData m_position{};
};

} // namespace calibration
