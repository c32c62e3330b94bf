/*
 * Builds the records that a channel, its place on a board and the board itself start with. The
 * system type decides the number of positions per board, and with it how defaultExtension spreads
 * the channels. Fields that aren't named in an initializer keep the default of their record type.
 */
#include "formats/config/defaults.h"

#include "records/channel.h"
#include "records/numbers.h"

namespace formats {

using namespace records;

int positionsPerBoard(int systemType)
{
    return systemType == 1 || systemType == 2 ? 256 : systemType == 3 ? 32 : 8;
}

// Charge and discharge start from the same side record, so a changed factor there applies to both.
ChParm defaultChannel(int channel)
{
    // clang-format off
    constexpr CdParm side{
        .Imax = 0.1f, .IoutSlope4 = 1, .Islope = 1, .IoutSlope3 = 1, .IoutSlope2 = 1, .IoutSlope1 = 1, .Vslope = 1,
        .Ratio_Int3 = 1, .Ratio_Frac3 = 0, .Ratio_Int2 = 33, .Ratio_Frac2 = 21845,
        .Ratio_Int1 = 999, .Ratio_Frac1 = 65535, .Ratio_Int = 33333, .Ratio_Frac = 21741,
        .Ratio1 = 33333.331750085, .Ratio2 = 1000.00002235174, .Ratio3 = 33.3333320087857, .Ratio4 = 1,
        .R1UsefulPct = 100};
    // clang-format on
    return {.number = i16(channel), .chg = side, .dis = side, .maxV = 5};
}

ExtParam defaultExtension(int systemType, int channel)
{
    const int perBoard = positionsPerBoard(systemType);
    // Channels fill the boards in order: on type 1, with 256 per board, channel 300 is position 44
    // of board 1.
    return {.BrdNr = i16(channel / perBoard), .BrdPos = i16(channel % perBoard)};
}

BrdTypeStruct defaultBoard(int systemType, int board)
{
    // Only the first board has the power fail flag set.
    BrdTypeStruct record{.activeChan = 7, .minorTic = 1250, .PowerFailFlag = board == 0};
    if (systemType == 1) {
        record.minorTic = 1953;
    } else if (systemType == 3) {
        record.brdType = 1;
        record.minorTic = 1562;
    } else {
        // Types 1 and 3 are handled above and don't get these times.
        setDefaultUserTimes(record);
    }
    return record;
}

// Changes three fields and leaves the others alone, so it also suits a record that is already
// filled.
void setDefaultUserTimes(BrdTypeStruct &board)
{
    board.PWR_OFF_USER = 25;
    board.CHG_CD_USER = 22;
    board.ISO_CONN_USER = 19;
}

// Works on its own copy, so the caller's record stays as it was. With each factor 1, its whole
// part is 1 and its fraction 0. Fields other than the ratios are handed back unchanged.
CdParm withEqualRanges(CdParm side)
{
    side.Ratio1 = side.Ratio2 = side.Ratio3 = side.Ratio4 = 1;
    side.Ratio_Int = side.Ratio_Int1 = side.Ratio_Int2 = side.Ratio_Int3 = 1;
    side.Ratio_Frac = side.Ratio_Frac1 = side.Ratio_Frac2 = side.Ratio_Frac3 = 0;
    return side;
}

} // namespace formats
