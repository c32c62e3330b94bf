/*
 * Maps a range number to the record fields that hold its constants, and works out the full scale
 * of a range. The tables hand out member pointers, so one loop over the ranges can serve either
 * side of a channel.
 */
#include "metrology/ranges.h"

#include "records/channel.h"

namespace metrology {

using records::CdParm;

PairFields measuredFields(int range)
{
    // The field suffixes lag by one: range 1 uses Islope and range 4 Islope3. A range outside 1 to
    // 4 makes at() throw.
    constexpr std::array<PairFields, fullRange> fields{{{&CdParm::Islope, &CdParm::Ioffset},
                                                        {&CdParm::Islope1, &CdParm::Ioffset1},
                                                        {&CdParm::Islope2, &CdParm::Ioffset2},
                                                        {&CdParm::Islope3, &CdParm::Ioffset3}}};
    return fields.at(range - 1);
}

PairFields outputFields(int range)
{
    constexpr std::array<PairFields, fullRange> fields{{{&CdParm::IoutSlope1, &CdParm::IoutOffset1},
                                                        {&CdParm::IoutSlope2, &CdParm::IoutOffset2},
                                                        {&CdParm::IoutSlope3, &CdParm::IoutOffset3},
                                                        {&CdParm::IoutSlope4, &CdParm::IoutOffset4}}};
    return fields.at(range - 1);
}

double ratioOf(const CdParm &side, int range)
{
    return std::array<double, fullRange>{side.Ratio1, side.Ratio2, side.Ratio3, side.Ratio4}.at(range - 1);
}

double rangeFullScale(const records::TVBChParm &channel, Direction direction, int range)
{
    const double ratio = ratioOf(channel.chg, range);
    // With an Imax of 100 and a ratio of 25 the range ends at 4 A; a missing ratio counts as 1.
    return sideOf(channel, direction).Imax / (ratio > 0 ? ratio : 1);
}

} // namespace metrology
