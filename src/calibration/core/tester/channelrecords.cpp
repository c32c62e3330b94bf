/*
 * Converts one channel's packed records from the tester's tables into their VB forms, finding the
 * board record through the channel's own board number.
 */
#include "calibration/core/tester/channelrecords.h"

#include "records/layouts.h"

namespace calibration {

ChannelRecords::ChannelRecords(const Tester &tester, int number) : m_systemType(tester.settings.SystemType)
{
    ChParmToVB(tester.ChParms[number], channel);
    ExtParamToVB(tester.ExtParams[number], ext);
    BrdTypeToVB(tester.boardTypeOf(number), board);
    PositionDataToVB(tester.PosData[number], m_position);
}

} // namespace calibration
