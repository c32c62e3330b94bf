/*
 * Decides from system type and board type which current ranges exist, and scales a channel's
 * maximum to a range by its ratio.
 */
#include "calibration/core/channels/ranges.h"

#include "platform/oneof.h"
#include "records/channel.h"

namespace calibration {
namespace {

using platform::isOneOf;

// Indexed by range number: unused 0, then ranges 1 to 4.
constexpr Ranges noOther{false, false, false, false, true}, first{false, true, false, false, true},
    firstTwo{false, true, true, false, true}, firstAndThird{false, true, false, true, true},
    all{false, true, true, true, true};

bool hasFourRanges(const records::BrdTypeStruct &board)
{
    return isOneOf(board.brdType, 1, 3);
}

} // namespace

Ranges shownRanges(int systemType, const records::BrdTypeStruct &board)
{
    // Special ranges count on system types 0 and 4 only. Shown and usable ranges can differ: on
    // system type 1, board type 6 shows range 4 alone but can run in 1, 2 and 4.
    if (isOneOf(systemType, 0, 4)) {
        if (board.SpecialRange == DualRange && hasFourRanges(board))
            return first;
        if (board.SpecialRange == TripleRange && hasFourRanges(board))
            return firstAndThird;
        if (board.SpecialRange == HyperSwitch || board.brdType == 7)
            return first;
        if (board.brdType == 6)
            return firstTwo;
    }
    return hasFourRanges(board) ? all : noOther;
}

Ranges usableRanges(int systemType, const records::BrdTypeStruct &board)
{
    if (hasFourRanges(board)) {
        if (isOneOf(systemType, 0, 4) && isOneOf(board.SpecialRange, DualRange, HyperSwitch))
            return first;
        return isOneOf(systemType, 0, 4) && board.SpecialRange == TripleRange ? firstAndThird : all;
    }
    return board.brdType == 6 ? firstTwo : board.brdType == 7 ? first : noOther;
}

double ratioOf(const records::CdParm &side, int range)
{
    // Range 4 has no ratio of its own and gives 1; setRatio ignores it.
    return range == 1 ? side.Ratio1 : range == 2 ? side.Ratio2 : range == 3 ? side.Ratio3 : 1;
}

void setRatio(records::CdParm &side, int range, double ratio)
{
    if (range == 1)
        side.Ratio1 = ratio;
    else if (range == 2)
        side.Ratio2 = ratio;
    else if (range == 3)
        side.Ratio3 = ratio;
}

double rangeMaximum(const records::ChParm &channel, bool charges, int range)
{
    const double ratio = ratioOf(channel.chg, range);
    // A ratio of 0 counts as 1, which avoids dividing by zero. With Imax 20 and ratio 4 the
    // maximum is 5 A.
    return (charges ? channel.chg.Imax : channel.dis.Imax) / (ratio != 0 ? ratio : 1);
}

} // namespace calibration
