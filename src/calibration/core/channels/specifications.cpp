/*
 * Translates between a channel's stored records and the values that an operator sees and types.
 * specificationsOf reads the records, the type functions adjust dependent values while someone
 * types, and enterSpecifications writes everything back. The records keep ratios between ranges
 * where the operator sees maxima, so reading divides by a ratio and writing derives it again,
 * together with the fixed-point words for the board. The optional groups that specificationsOf
 * fills decide which fields enterSpecifications touches.
 */
#include "calibration/core/channels/specifications.h"

#include "calibration/core/tester/channelrecords.h"
#include "formats/config/defaults.h"
#include "platform/oneof.h"
#include "records/boardmessage.h"
#include "records/memberaccess.h"

namespace calibration {
namespace {

using platform::isOneOf;
using records::CdParm, records::ChParm, records::ExtParam;
using Side = Specifications::Side;

constexpr quint16 usesEPCFlag = 1; // of Flags
// Bits of the mode field, so a channel that uses both holds 3.
constexpr int ECCMode = 1, ELCMode = 2;
constexpr double safeShare = 0.01;

Side sideOf(const ChParm &channel, bool charges)
{
    const CdParm &side = charges ? channel.chg : channel.dis;
    // The values go in by position and must keep the order in which Side declares its members.
    Side shown{side.Imax, side.Ilim, side.Plim, side.Vsafe, side.PmaxBr, side.Vps};
    for (int range = 1; range < fullRange; ++range) {
        const double ratio = ratioOf(side, range);
        // An Imax of 10 with a ratio of 100 shows 0.1. A ratio of 0 means no usable range and
        // shows 0 instead of dividing by it. Element 0 of the array stays 0, as ranges count from
        // 1.
        shown.rangeMaxima[std::size_t(range)] = ratio != 0 ? side.Imax / ratio : 0;
    }
    return shown;
}

void enterSide(const Side &typed, CdParm &side)
{
    // The records hold single precision, so a typed 0.7 reads back slightly smaller. The range
    // maxima are not written here; enterRatios stores them as ratios.
    side.Imax = float(typed.Imax);
    side.Ilim = float(typed.Ilim);
    side.Plim = float(typed.Plim);
    side.Vsafe = float(typed.Vsafe);
    side.PmaxBr = float(typed.PmaxBr);
    side.Vps = float(typed.Vps);
}

// Nothing when the maxima give none.
std::optional<CdParm> withRatios(CdParm side, const Side &typed, const Ranges &ranges)
{
    // Works on its own copy of the side, so a bad maximum in a later range can't leave the record
    // with half of its ratios changed.
    for (int range = 1; range < fullRange; ++range) {
        const double ratio = typed.Imax / typed.rangeMaxima[std::size_t(range)];
        if (!ranges[std::size_t(range)])
            continue;
        // A range maximum of 0 gives infinity, or NaN when Imax is 0 too, and an Imax of 0 over a
        // real maximum gives 0. None of them can serve as a ratio. Ranges that aren't shown were
        // skipped before this and can't spoil the result.
        if (!std::isfinite(ratio) || ratio <= 0)
            return std::nullopt;
        setRatio(side, range, ratio);
    }
    return side;
}

void copyRatios(const CdParm &from, CdParm &to, const Ranges &ranges)
{
    // Ranges that aren't shown keep the ratio they had in the target.
    for (int range = 1; range < fullRange; ++range) {
        if (ranges[std::size_t(range)])
            setRatio(to, range, ratioOf(from, range));
    }
}

// The board takes every range relative to range 1, as a whole part and a fraction.
bool enterFixedPoint(CdParm &side)
{
    constexpr double fractions = 65535;
    const auto enter = [&](double ratio, records::u16 &whole, records::u16 &fraction) {
        if (!std::isfinite(ratio) || ratio < 0)
            return false;
        // 1000.25 is split into 1000 and 16384, since 0.25 * 65535 is rounded. A ratio too large
        // for 16 bits stays at the top instead of wrapping around.
        const double floor = std::min(std::trunc(ratio), fractions);
        whole = records::u16(floor);
        fraction = records::u16(std::nearbyint(std::min(ratio - floor, 1.0) * fractions));
        return true;
    };
    // Collected here first, so that one unusable ratio leaves all words of the side as they were.
    std::array<records::u16, 8> words{};
    // Mind the crossed order: the second pair comes from Ratio3 and the third from Ratio2. With
    // ratios of 1000, 100 and 10 for Ratio1 to Ratio3, the pairs hold 1000, 100 and 10 as well.
    if (!enter(side.Ratio1, words[0], words[1]) || !enter(side.Ratio1 / side.Ratio3, words[2], words[3])
        || !enter(side.Ratio1 / side.Ratio2, words[4], words[5]) || !enter(side.Ratio4, words[6], words[7]))
        return false;
    side.Ratio_Int = words[0], side.Ratio_Frac = words[1];
    side.Ratio_Int1 = words[2], side.Ratio_Frac1 = words[3];
    side.Ratio_Int2 = words[4], side.Ratio_Frac2 = words[5];
    side.Ratio_Int3 = words[6], side.Ratio_Frac3 = words[7];
    return true;
}

void copyFixedPoint(const CdParm &from, CdParm &to)
{
    to.Ratio_Int = from.Ratio_Int, to.Ratio_Frac = from.Ratio_Frac;
    to.Ratio_Int1 = from.Ratio_Int1, to.Ratio_Frac1 = from.Ratio_Frac1;
    to.Ratio_Int2 = from.Ratio_Int2, to.Ratio_Frac2 = from.Ratio_Frac2;
    to.Ratio_Int3 = from.Ratio_Int3, to.Ratio_Frac3 = from.Ratio_Frac3;
}

void enterRatios(const Specifications &specs, int systemType, const records::BrdTypeStruct &board,
                 ChParm &channel)
{
    // Other boards have a single range, so all ratios are 1. Their fixed-point words stay
    // untouched.
    if (!isOneOf(board.brdType, 1, 3, 6, 7)) {
        for (CdParm *side : {&channel.chg, &channel.dis})
            side->Ratio1 = side->Ratio2 = side->Ratio3 = 1;
        return;
    }
    const Ranges ranges = shownRanges(systemType, board);
    const auto chg = withRatios(channel.chg, specs.chg, ranges);
    const auto dis = withRatios(channel.dis, specs.dis, ranges);
    // A charge current of 0 yields no ratios; those of the discharge then serve both directions.
    // If the charge has a current but an unusable range maximum, neither side gets new ratios.
    const bool onlyDischarges = !chg && specs.chg.Imax == 0 && dis;
    if (onlyDischarges) {
        channel.dis = *dis;
        copyRatios(channel.dis, channel.chg, ranges);
    } else if (chg) {
        channel.chg = *chg;
        // Boards of types 1 and 3 share the charge's ratios in both directions, whatever was typed
        // for the discharge. The others take the discharge's own ratios if they are usable, and
        // otherwise keep the old ones.
        if (isOneOf(board.brdType, 1, 3))
            copyRatios(channel.chg, channel.dis, ranges);
        else if (dis)
            channel.dis = *dis;
    }
    // The words are worked out on one side and copied, so both directions carry the same ones. If
    // that fails, both keep what they had.
    if (onlyDischarges ? enterFixedPoint(channel.dis) : enterFixedPoint(channel.chg))
        onlyDischarges ? copyFixedPoint(channel.dis, channel.chg) : copyFixedPoint(channel.chg, channel.dis);
}

void enterExternals(const Specifications::Externals &typed, ExtParam &ext)
{
    ext.mode = records::i16((typed.ECC.isUsed ? ECCMode : 0) | (typed.ELC.isUsed ? ELCMode : 0));
    // Only this one bit changes and the rest of Flags survives, whereas mode above is written as a
    // whole.
    ext.Flags = quint16((ext.Flags & ~usesEPCFlag) | (typed.usesEPC ? usesEPCFlag : 0));
    ext.ECCmax = float(typed.ECC.current);
    ext.ECCmaxV = float(typed.ECC.maxV);
    ext.ECCminV = float(typed.ECC.minV);
    ext.ELCmax = float(typed.ELC.current);
    ext.ELCmaxV = float(typed.ELC.maxV);
    ext.ELCminV = float(typed.ELC.minV);
}

} // namespace

Specifications specificationsOf(const Tester &tester, int number)
{
    const SystemSettings &system = tester.settings;
    const ChParm &channel = tester.ChParms[number];
    const ExtParam &ext = tester.ExtParams[number];
    Specifications specs{.channel = number,
                         .chg = sideOf(channel, true),
                         .dis = sideOf(channel, false),
                         .minV = channel.minV,
                         .maxV = channel.maxV,
                         .isSlow = ext.SlowChannel != 0};
    // The two sides share this setting: the charge's field holds the input, and the discharge's
    // field holds the limit in tenths, so 455 is read as 45.5.
    if (system.AddInputBrd > 0)
        specs.temperature = {+channel.chg.TempMaxChanTemp, channel.dis.TempMaxChanTemp / 10.0};
    // Needs range 1 among the shown ranges, besides the system type.
    if (isOneOf(system.SystemType, 4, 5) && shownRanges(system.SystemType, tester.boardTypeOf(number))[1])
        specs.R1UsefulPct = {+channel.chg.R1UsefulPct, +channel.dis.R1UsefulPct};
    if (system.AllowLowCurrentCtrlDelay)
        specs.LowCurrentCtrlDelay = channel.chg.LowCurrentCtrlDelay;
    if (system.AllowIncludeSwitchTime)
        specs.includesSwitchTime = channel.chg.Add_Relay_Cycle_Time != 0;
    if (isOneOf(system.SystemType, 0, 7))
        specs.externals = {{(ext.mode & ECCMode) != 0, ext.ECCmax, ext.ECCmaxV, ext.ECCminV},
                           {(ext.mode & ELCMode) != 0, ext.ELCmax, ext.ELCmaxV, ext.ELCminV},
                           (ext.Flags & usesEPCFlag) != 0};
    return specs;
}

void enterSpecifications(const Specifications &specs, int systemType, const records::BrdTypeStruct &board,
                         ChParm &channel, ExtParam &ext)
{
    enterSide(specs.chg, channel.chg);
    enterSide(specs.dis, channel.dis);
    channel.minV = float(specs.minV);
    channel.maxV = float(specs.maxV);
    ext.SlowChannel = records::wordBool(specs.isSlow);
    if (specs.temperature) {
        channel.chg.TempMaxChanTemp = records::i16(specs.temperature->input);
        // Back to tenths, with further decimals cut: 45.57 is stored as 455 and reads back as
        // 45.5.
        channel.dis.TempMaxChanTemp = records::i16(std::trunc(specs.temperature->limit * 10));
    }
    if (specs.R1UsefulPct) {
        channel.chg.R1UsefulPct = quint8((*specs.R1UsefulPct)[0]);
        channel.dis.R1UsefulPct = quint8((*specs.R1UsefulPct)[1]);
    }
    if (specs.LowCurrentCtrlDelay)
        channel.chg.LowCurrentCtrlDelay = quint8(*specs.LowCurrentCtrlDelay);
    if (specs.includesSwitchTime)
        channel.chg.Add_Relay_Cycle_Time = *specs.includesSwitchTime;
    if (specs.externals)
        enterExternals(*specs.externals, ext);
    enterRatios(specs, systemType, board, channel);
}

void resetSpecifications(ChParm &channel, int number)
{
    const ChParm defaults = formats::defaultChannel(number);
    const auto reset = [&](CdParm &side, const CdParm &from) {
        // Only a slope of 0 is replaced by 1; one that holds a calibration stays.
        for (float CdParm::*slope : {&CdParm::IoutSlope4, &CdParm::IoutSlope3, &CdParm::IoutSlope2,
                                     &CdParm::IoutSlope1, &CdParm::Islope, &CdParm::Vslope}) {
            if (readField(side, slope) == 0)
                writeField(side, slope, 1);
        }
        // Takes the default ratios for ranges 1 to 3 regardless of which ones the board shows.
        copyRatios(from, side, {true, true, true, true, true});
        copyFixedPoint(from, side);
        side.Ratio4 = 1;
        side.PmaxBr = side.Vps = 0;
        side.R1UsefulPct = 100;
    };
    reset(channel.chg, defaults.chg);
    reset(channel.dis, defaults.dis);
    channel.number = records::i16(number);
    channel.minV = 0;
    channel.maxV = 5;
    channel.chg.Imax = channel.chg.Ilim = 0.1f;
    channel.dis.Imax = channel.dis.Ilim = 0;
    channel.chg.Plim = 0.5f;
    channel.dis.Plim = 0;
    // Equals defaultVsafe in typeMaxVoltage, so the next typed maximum voltage moves it along.
    channel.chg.Vsafe = 5;
    channel.dis.Vsafe = 0;
    channel.chg.LowCurrentCtrlDelay = 0;
    channel.chg.Add_Relay_Cycle_Time = 0;
}

void typeCurrent(Specifications &specs, bool charges, double amperes)
{
    Side &side = charges ? specs.chg : specs.dis;
    // A direction without a current of its own has the other one's ratios.
    const Side ratios = side.Imax != 0 ? side : charges ? specs.dis : specs.chg;
    amperes = std::abs(amperes);
    // The lower ranges keep their proportion: with 10 A and a range of 1 A, typing 20 makes that
    // range 2 A. If neither direction has a current there is no proportion, and the maxima become
    // 0.
    for (std::size_t range = 0; range < side.rangeMaxima.size(); ++range)
        side.rangeMaxima[range] = ratios.Imax != 0 ? ratios.rangeMaxima[range] * amperes / ratios.Imax : 0;
    side.Imax = amperes;
    // A charge limit that rounds to 0 counts as not yet set, such as the 0.1 A of a reset channel.
    // A limit that was set is only ever lowered: 8 A stays when 20 is typed and becomes 5 when 5
    // is typed.
    const bool isUnset = charges ? std::nearbyint(side.Ilim) <= 0.1 : side.Ilim == 0;
    if (isUnset || side.Ilim > amperes)
        side.Ilim = amperes;
    // Replaces any power limit typed before, so a power limit of one's own has to be typed after
    // the current.
    side.Plim = amperes * specs.maxV;
}

void typeMinVoltage(Specifications &specs, double volts)
{
    specs.minV = volts;
    // Zero counts as not set. The value lands on the minimum itself; typeMaxVoltage moves it
    // inside by the margin.
    if (specs.dis.Vsafe == 0 || specs.dis.Vsafe > volts)
        specs.dis.Vsafe = volts;
}

QStringList typeMaxVoltage(Specifications &specs, double volts)
{
    constexpr double defaultVsafe = 5;
    const auto rounded = [](double value) { return std::nearbyint(value * 100) / 100; };
    specs.maxV = volts;
    specs.chg.Plim = specs.chg.Imax * volts;
    specs.dis.Plim = specs.dis.Imax * volts;
    // Not set, still at the default or too high: it follows the new maximum. The check below then
    // lowers it by the margin, so for 0 to 5 V it ends at 4.95 and the operator gets a note.
    if (specs.chg.Vsafe == 0 || specs.chg.Vsafe == defaultVsafe || specs.chg.Vsafe > volts)
        specs.chg.Vsafe = volts;
    QStringList notes;
    if (specs.chg.Vsafe > highestSafeVoltage(specs)) {
        specs.chg.Vsafe = rounded(highestSafeVoltage(specs));
        notes << "Charge V safe reduced 1% of voltage span below Max V";
    }
    if (specs.dis.Vsafe < lowestSafeVoltage(specs)) {
        specs.dis.Vsafe = rounded(lowestSafeVoltage(specs));
        notes << "Discharge V safe increased 1% of voltage span above Min V";
    }
    return notes;
}

double highestSafeVoltage(const Specifications &specs)
{
    // The margin is a share of the span and not of the maximum: from -5 to 5 V it is 0.1 V, which
    // allows 4.9 here and -4.9 in lowestSafeVoltage.
    return specs.maxV - (specs.maxV - specs.minV) * safeShare;
}

double lowestSafeVoltage(const Specifications &specs)
{
    return specs.minV + (specs.maxV - specs.minV) * safeShare;
}

Result<void> storeCalibrationImages(const Tester &tester, const std::vector<int> &channels)
{
    const QString path = tester.paths().inSystem("ChanBin.dat");
    // Each channel is an update of its own. The first failure ends the loop, and the images of the
    // channels before it stay stored.
    for (const int channel : channels) {
        const records::MdlParam image = BuildCalMessage(ChannelRecords(tester, channel).source());
        const auto stored = formats::updateRecords<records::MdlParam>(
            path, {channel, 1}, [&](int, records::MdlParam &record) { record = image; });
        if (!stored)
            return stored;
    }
    return {};
}

} // namespace calibration
