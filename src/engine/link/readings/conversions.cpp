/*
 * Converts the raw counts of a status record to seconds, volts, amperes and ampere-hours. Voltage
 * and current are fractions of a full count of 65535, and times are ticks whose length depends on
 * the board. The full scale of a current follows from the mode and the range: StatusValueScale
 * divides the channel's largest current by RangeFullScale. Charge is a sum of current counts over
 * ticks, so it needs that scale, the tick's length and the board's own factor from RangeRatio.
 */
#include "engine/link/readings/conversions.h"

#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "formats/waveform/zeropoint.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

constexpr double fullScaleCount = 65535;
constexpr double secondsPerHour = 3600;

const records::TVBChParm &parametersOf(int channel)
{
    return base::shared().chParms[channel];
}

// Callers divide by the result. A ratio of zero, infinity or NaN, as from a parameter that is 0,
// therefore counts as 1.
float oneUnlessUsable(double ratio)
{
    return ratio != 0 && std::isfinite(ratio) ? float(ratio) : 1;
}

} // namespace

double exactTickSeconds(int channel)
{
    const records::TVBBrdTypeStruct &board = boardOf(channel);
    // With activeChan 7 and minorTic 1250 a tick lasts 8 / 8.0 * 1250 / 1250 / 100 = 0.01 s.
    if (!hasWideBoards())
        return (board.activeChan + 1) / 8.0 * board.minorTic / 1250 / 100;
    const int positions = base::settings().SystemType == 3 ? 32 : 256;
    // Rounds to whole hundredths of a second: minorTic 100 with 256 positions gives 2.56, rounded
    // to 3, and so 0.03 s.
    return std::nearbyint(board.minorTic / 10000.0 * positions) / 100;
}

float ChannelTickSeconds(int channel)
{
    return float(exactTickSeconds(channel));
}

float RangeFullScale(int channel, int range)
{
    const records::CdParm &charge = parametersOf(channel).chg;
    // Range 0 shares the ratio of range 4. Anything outside 0 to 4 gives 1.
    const double ratios[] = {charge.Ratio4, charge.Ratio1, charge.Ratio2, charge.Ratio3, charge.Ratio4};
    return range >= 0 && range <= 4 ? oneUnlessUsable(ratios[range]) : 1;
}

float StatusRangeScale(int channel, const VBchInfoType &status)
{
    // Bits of 0 mean range 4 and bits of 3 range 1.
    return RangeFullScale(channel, 4 - (status.MRBstate & 3));
}

float RangeRatio(int channel, int range, Mode counted)
{
    if (range < 0 || range > 4 || isOneOf(+boardOf(channel).brdType, 0, 4) || base::settings().SystemType == 1
        || isOneOf(counted, Mode::ExternalCharge, Mode::ExternalDischarge))
        return 1;
    const records::CdParm &charge = parametersOf(channel).chg;
    // Indexed by range, and not in the order of RangeFullScale. With Ratio1 = 100 and Ratio2 = 10,
    // range 2 gives 10.
    const double ratios[] = {charge.Ratio1, charge.Ratio4, charge.Ratio1 / charge.Ratio2,
                             charge.Ratio1 / charge.Ratio3, charge.Ratio1};
    return oneUnlessUsable(ratios[range]);
}

float StatusValueScale(int channel, int range, Mode mode)
{
    using enum Mode;
    // With an Imax of 5 A and a range ratio of 10 the full scale is 0.5 A. Idle, Rest and End
    // share the discharge scale, so ChannelCurrent has to sort them out itself.
    if (isOneOf(mode, Idle, Discharge, Rest, End, PulseDischarge, ScanDischarge, Suspended, EndOfProcedure))
        return parametersOf(channel).dis.Imax / RangeFullScale(channel, range);
    if (isOneOf(mode, Charge, PulseCharge, ScanCharge))
        return parametersOf(channel).chg.Imax / RangeFullScale(channel, range);
    // External devices have limits of their own, to which no range applies.
    if (mode == ExternalCharge)
        return base::shared().extParams[channel].ECCmax;
    if (mode == ExternalDischarge)
        return base::shared().extParams[channel].ELCmax;
    return 0;
}

float StatusValueScale(int channel, int range, const VBchInfoType &status)
{
    return StatusValueScale(channel, range, modeOf(status));
}

int ChannelCurrentRange(const VBchInfoType &status)
{
    return records::currentRangeOf(status.MRBstate);
}

double ChannelCurrent(int channel, const VBchInfoType &status)
{
    if (isOneOf(modeOf(status), Mode::Idle, Mode::Rest, Mode::End))
        return 0;
    return StatusValueScale(channel, ChannelCurrentRange(status), status) * (status.current / fullScaleCount);
}

double ChannelVoltage(int channel, const VBchInfoType &status)
{
    const records::TVBChParm &parameters = parametersOf(channel);
    // From -5 V to 5 V, a count of 39321 is 0.6 of the span and gives 1 V.
    return parameters.minV + status.voltage / fullScaleCount * (double(parameters.maxV) - parameters.minV);
}

double ChannelTestTime(int channel, const VBchInfoType &status)
{
    return double(status.test_time) * ChannelTickSeconds(channel);
}

double ChannelAmpHours(int channel, const VBchInfoType &status)
{
    const int range = ChannelCurrentRange(status);
    // The scale has to be that of the mode in which the charge was counted, so countedMode is
    // asked and not modeOf.
    const Mode counted = countedMode(status);
    const auto ticks = double(withoutZeroPoint(formats::countersOf(status)).amp_ticks);
    const double counts = ticks / RangeRatio(channel, range, counted);
    // At 1 A full scale, ratio 1 and ticks of 0.01 s, 65535 * 360000 counts make 1 Ah.
    return StatusValueScale(channel, range, counted) * counts / fullScaleCount / secondsPerHour
           * ChannelTickSeconds(channel);
}

double StrToFloatDot(QStringView text)
{
    const QString trimmed = platform::trim(text);
    const auto isOutsideNumber = [](QChar c) { return !QStringView(u"0123456789+-.eE").contains(c); };
    // Starts with the longest run of number characters and drops one from the end until the rest
    // parses. "3,5 V" stops at the comma and gives 3; "1-2" is shortened to 1. An empty run is
    // never parsed and ends in 0.
    for (auto end = std::ranges::find_if(trimmed, isOutsideNumber); end != trimmed.begin(); --end) {
        if (const auto value = platform::parseFloat(QStringView(trimmed.begin(), end)))
            return *value;
    }
    return 0;
}

} // namespace engine::link
