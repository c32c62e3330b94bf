/*
 * Converts a channel's calibration constants, safe voltages and ratios into the whole-number words
 * of its board. Slopes become fractions of a divisor, voltages become shares of the channel's
 * span, and offsets go either as half magnitudes with a sign bit or as plain whole numbers.
 * BuildCalMessage fills the complete block, while calConstants and the table functions carry the
 * constants of the outputs. The conversions wrap or give 0 without reporting it, so boardCanHold
 * is what tells beforehand whether a constant fits.
 */
#include "metrology/calblock.h"

#include "metrology/ranges.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/memberaccess.h"
#include "records/position.h"

namespace metrology {
namespace {

using namespace records;

i16 lowWord(double value)
{
    // The cast keeps the low 16 bits: 65535 becomes -1, which is still 0xFFFF once read as
    // unsigned. A value that cannot be rounded becomes 0.
    return i16(platform::roundTo(value).value_or(0));
}

i16 slopeWord(double slope, int divisor)
{
    // With divisor 2 a slope of 1 gives 32768. A slope of 2 would give 65536, whose low word is 0.
    return lowWord(slope / divisor * 65536);
}

i16 offsetWord(double offset)
{
    return i16(ToHalfSignedWord(offset));
}

int currentDivisorOf(int systemType)
{
    return systemType == 4 || systemType == 5 ? 4 : 2;
}

bool slopeFits(double slope, int divisor)
{
    // Must use the same formula as slopeWord, since it tells which slopes would wrap there.
    // Negative slopes do not fit either.
    return platform::roundTo<u16>(slope / divisor * 65536).has_value();
}

bool offsetFits(double offset)
{
    // Bit 15 is taken by the sign, which leaves 15 bits for the half: 65534 gives 32767 and still
    // fits.
    return platform::roundTo<i16>(std::abs(std::nearbyint(offset)) / 2).has_value();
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
    // Scaling by 65535 keeps a fraction just below 1 from rounding up to 65536 and wrapping to 0.
    // The .25 of 100.25 gives 16384.
    return u16(lowWord((ratio - std::trunc(ratio)) * 65535));
}

void enterRatios(MCalsParam &cal, const CdParm &chg)
{
    // The names of the words do not match those of the ratios: Ratio1 words hold Ratio1 / Ratio3,
    // and Ratio3 words hold Ratio4. With ratios of 100.25, 25 and 2 the two quotients are 50.125
    // and 4.01.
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
    // The words are written by position, not by name, so the 64 bytes from icOffset3 must keep
    // this order without gaps: ranges 4 to 1, charge before discharge, current before voltage.
    auto place = platform::writableBytesOf(cal).begin() + offsetof(MCalsParam, icOffset3);
    for (int range = fullRange; range >= 1; --range) {
        const auto [slope, offset] = measuredFields(range);
        for (const CdParm &side : {channel.chg, channel.dis}) {
            // A side has one pair of voltage constants for all its ranges, so each range block
            // repeats it.
            const std::array words = {offsetWord(readField(side, offset)),
                                      slopeWord(orOne(readField(side, slope)), currentDivisor),
                                      offsetWord(side.Voffset), slopeWord(side.Vslope, 2)};
            place = std::ranges::copy(platform::bytesOf(words), place).out;
        }
    }
}

struct Output {
    float slope, offset;
};

Output outputOf(const CdParm &side, int range)
{
    return {readField(side, outputFields(range).slope), readField(side, outputFields(range).offset)};
}

// `wordsOf` makes the offset word and the slope word of an output.
CalTable tableOf(const TVBChParm &channel, std::initializer_list<u16> marks, const auto &wordsOf)
{
    // Starts as zeros: the pairs take 16 of the 48 words after the marks, and the rest stays 0.
    CalTable table{};
    auto word = std::ranges::copy(marks, table.begin()).out;
    for (int range = fullRange; range >= 1; --range) {
        for (const CdParm &side : {channel.chg, channel.dis})
            word = std::ranges::copy(wordsOf(outputOf(side, range)), word).out;
    }
    return table;
}

} // namespace

u16 ToHalfSignedWord(double value)
{
    // Rounded before halving, and the half is rounded again: 3 gives 1.5 and then 2, while -8
    // gives 0x8004. A value such as -0.4 becomes 0 first and gets no sign bit.
    const double whole = std::nearbyint(value);
    return u16(lowWord(std::abs(whole) / 2) + (whole < 0 ? 0x8000 : 0));
}

bool boardCanHold(Constant constant, float value, int systemType)
{
    const bool isUnused = systemType >= 1 && systemType <= 3; // of the outputs' constants
    const bool isScale = hasOutputScales(systemType);
    switch (constant) {
    case Constant::VoltageSlope:
        // A tiny slope fits but may still round to 0: 0.00001 / 2 × 65536 is about 0.3.
        return slopeFits(value, 2) && slopeWord(value, 2) != 0;
    case Constant::CurrentSlope:
        return slopeFits(value, currentDivisorOf(systemType));
    case Constant::ExternalSlope:
        return slopeFits(value, 2);
    case Constant::Offset:
        return offsetFits(value);
    case Constant::OutputSlope:
        return isUnused || (isScale ? platform::roundTo<u16>(value).has_value() : slopeFits(value, 4));
    case Constant::OutputOffset:
        if (systemType == 4 || systemType == 5)
            return offsetFits(value);
        // With output scales a word may be meant as signed or unsigned, so anything from -32768 to
        // 65535 passes.
        return isUnused || platform::roundTo<i16>(value) || (isScale && platform::roundTo<u16>(value));
    }
    return false;
}

MdlParam BuildCalMessage(const CalibrationSource &source)
{
    const TVBChParm &channel = source.channel;
    const double span = double(channel.maxV) - channel.minV;
    // Leaves before voltageWord can divide by the span.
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
    // System type 3 gets the ends of the span as its safe voltages, hence the words 65535 and 0.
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
    enterRangeBlocks(cal, channel, currentDivisorOf(source.systemType));
    return block;
}

std::array<u16, 16> calConstants(const TVBChParm &channel)
{
    std::array<u16, 16> words{};
    auto word = words.begin();
    // All ranges of one side come before the other side, whereas tableOf alternates the sides
    // within each range. The slope also precedes the offset here.
    for (const CdParm &side : {channel.chg, channel.dis}) {
        for (int range = fullRange; range >= 1; --range) {
            const auto [slope, offset] = outputOf(side, range);
            *word++ = u16(slopeWord(slope, 4));
            *word++ = u16(lowWord(offset));
        }
    }
    return words;
}

CalTable calTable(const TVBChParm &channel)
{
    // Both values go as plain whole numbers, without the divisor that markedCalTable applies to
    // its slopes.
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
    // Where 0 V lies within the span: -2 to 6 V gives 0.25, and so 2 × 4194304 = 8388608 below. A
    // span that does not begin below 0 gives 0 without dividing.
    const double zeroFraction = channel.minV < 0 ? -channel.minV / (double(channel.maxV) - channel.minV) : 0;
    return {fullScale, noLimit, i32(2 * platform::roundTo(zeroFraction * fullScale).value_or(0)), noLimit};
}

} // namespace metrology
