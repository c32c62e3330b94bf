#include "metrology/calblock.h"

#include "platform/bytes.h"
#include "platform/numbers.h"

namespace metrology {
namespace {

using namespace records;

i16 lowWord(double value)
{
    return i16(platform::roundTo(value).value_or(0));
}

i16 slopeWord(double slope, int divisor)
{
    return lowWord(slope / divisor * 65536);
}

i16 offsetWord(double offset)
{
    return i16(ToHalfSignedWord(offset));
}

// A slope that was never calibrated is 0.
double orOne(float slope)
{
    return slope == 0 ? 1.0 : slope;
}

u16 wholePart(double ratio)
{
    return u16(lowWord(std::trunc(ratio)));
}

u16 fractionPart(double ratio)
{
    return u16(lowWord((ratio - std::trunc(ratio)) * 65535));
}

void enterRatios(MCalsParam &cal, const CdParm &chg)
{
    cal.Ratio_Int = wholePart(chg.Ratio1);
    cal.Ratio_Frac = fractionPart(chg.Ratio1);
    cal.Ratio1_Int = wholePart(chg.Ratio1 / chg.Ratio3);
    cal.Ratio1_Frac = fractionPart(chg.Ratio1 / chg.Ratio3);
    cal.Ratio2_Int = wholePart(chg.Ratio1 / chg.Ratio2);
    cal.Ratio2_Frac = fractionPart(chg.Ratio1 / chg.Ratio2);
    cal.Ratio3_Int = wholePart(chg.Ratio4);
    cal.Ratio3_Frac = fractionPart(chg.Ratio4);
}

// Eight words for each of the ranges, from icOffset3 to vdSlope.
void enterRangeBlocks(MCalsParam &cal, const TVBChParm &channel, int currentDivisor)
{
    using Field = float CdParm::*;
    constexpr std::pair<Field, Field> ranges[] = {{&CdParm::Ioffset3, &CdParm::Islope3},
                                                  {&CdParm::Ioffset2, &CdParm::Islope2},
                                                  {&CdParm::Ioffset1, &CdParm::Islope1},
                                                  {&CdParm::Ioffset, &CdParm::Islope}};
    auto place = platform::writableBytesOf(cal).begin() + offsetof(MCalsParam, icOffset3);
    for (const auto &[offset, slope] : ranges) {
        for (const CdParm &side : {channel.chg, channel.dis}) {
            const std::array words = {offsetWord(side.*offset), slopeWord(orOne(side.*slope), currentDivisor),
                                      offsetWord(side.Voffset), slopeWord(side.Vslope, 2)};
            place = std::ranges::copy(platform::bytesOf(words), place).out;
        }
    }
}

struct Output {
    float slope, offset;
};

std::array<Output, 4> outputsOf(const CdParm &side) // ranges 4 to 1
{
    return {{{side.IoutSlope4, side.IoutOffset4},
             {side.IoutSlope3, side.IoutOffset3},
             {side.IoutSlope2, side.IoutOffset2},
             {side.IoutSlope1, side.IoutOffset1}}};
}

// `wordsOf` makes the offset word and the slope word of an output.
CalTable tableOf(const TVBChParm &channel, std::initializer_list<u16> marks, const auto &wordsOf)
{
    CalTable table{};
    auto word = std::ranges::copy(marks, table.begin()).out;
    for (std::size_t range = 0; range < 4; ++range) {
        for (const CdParm &side : {channel.chg, channel.dis})
            word = std::ranges::copy(wordsOf(outputsOf(side)[range]), word).out;
    }
    return table;
}

} // namespace

u16 ToHalfSignedWord(double value)
{
    const double whole = std::nearbyint(value);
    return u16(lowWord(std::abs(whole) / 2) + (whole < 0 ? 0x8000 : 0));
}

MdlParam BuildCalMessage(const CalibrationSource &source)
{
    const TVBChParm &channel = source.channel;
    const double span = double(channel.maxV) - channel.minV;
    if (span == 0)
        return {};
    // Beyond the span a code would wrap, and a safe voltage turn into its opposite.
    const auto voltageWord = [&](double voltage) {
        return lowWord(std::clamp((voltage - channel.minV) / span, 0.0, 1.0) * 65535);
    };

    MdlParam block{.XicOffset = offsetWord(source.ext.eccoffset),
                   .XicSlope = slopeWord(orOne(source.ext.eccslope), 2),
                   .XidOffset = offsetWord(source.ext.ELCoffset),
                   .XidSlope = slopeWord(orOne(source.ext.ELCslope), 2),
                   .V_Zero = voltageWord(0)};
    MCalsParam &cal = block.cal;
    const bool hasSafeVoltages = source.systemType != 3;
    cal.VSafeHi = voltageWord(hasSafeVoltages ? channel.chg.Vsafe : channel.maxV);
    cal.VSafeLo = voltageWord(hasSafeVoltages ? channel.dis.Vsafe : channel.minV);
    cal.FinalCyc = source.position.EndCycle;
    cal.VGain = source.position.VGain;
    cal.AbsTRepAlign = source.position.AbsTRepAlign;
    cal.RAttn = source.board.RAttn;
    cal.LowCurrentCtrlDelay = channel.chg.LowCurrentCtrlDelay;
    cal.Add_Relay_Cycle_Time = channel.chg.Add_Relay_Cycle_Time;
    enterRatios(cal, channel.chg);
    enterRangeBlocks(cal, channel, source.systemType == 4 || source.systemType == 5 ? 4 : 2);
    return block;
}

std::array<u16, 16> calConstants(const TVBChParm &channel)
{
    std::array<u16, 16> words{};
    auto word = words.begin();
    for (const CdParm &side : {channel.chg, channel.dis}) {
        for (const auto &[slope, offset] : outputsOf(side)) {
            *word++ = u16(slopeWord(slope, 4));
            *word++ = u16(lowWord(offset));
        }
    }
    return words;
}

CalTable calTable(const TVBChParm &channel)
{
    return tableOf(channel, {}, [](Output output) {
        return std::array{lowWord(output.offset), lowWord(output.slope)};
    });
}

CalTable markedCalTable(const TVBChParm &channel)
{
    return tableOf(channel,
                   {0xA0A0, 0xA1A1, 0xA2A2, 0xA3A3, 0xA3A4, 0xB1B0, 0xB3B2, 0xC0C0, 0xC1C1, 0xC2C2, 0xC3C3},
                   [](Output output) {
                       return std::array{offsetWord(output.offset), slopeWord(output.slope, 4)};
                   });
}

CalTable defaultCalTable()
{
    return tableOf({}, {}, [](Output) { return std::array<u16, 2>{0, 0x8000}; });
}

std::array<i32, 4> powerSafetyBlock(const TVBChParm &channel)
{
    constexpr i32 fullScale = 0x00FFFFFF;
    constexpr i32 noLimit = 0x7FFF0000;
    const double zeroFraction = channel.minV < 0 ? -channel.minV / (double(channel.maxV) - channel.minV) : 0;
    return {fullScale, noLimit, i32(2 * platform::roundTo(zeroFraction * fullScale).value_or(0)), noLimit};
}

} // namespace metrology
