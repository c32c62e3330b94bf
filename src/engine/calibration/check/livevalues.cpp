/*
 * Turns a channel's latest status into the texts of the check window and describes the ranges its
 * board offers. Power, resistance and bridge power are calculated from the same current and
 * voltage that are shown, so the figures agree with each other. The current depends on the range
 * and mode in the setting, which must therefore be those the channel is running with. Range choice
 * and full-scale texts depend on the board and the channel's record, not on the status.
 */
#include "engine/calibration/check/livevalues.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/wire/boardtable.h"
#include "metrology/twopoint.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/channelstate.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <bit>

namespace engine::calibration {
namespace {

using base::shared;
using platform::formatMask;
using platform::isOneOf;

QString currentText(double amperes)
{
    // The bounds rise and the first one above the current wins, so small currents get more
    // decimals: 0.005 A is below 0.01 and reads 0.005000. From 100 A up, the general format takes
    // over.
    constexpr std::pair<double, const char16_t *> masks[] = {{0.0001, u"0.00000000"}, {0.001, u"0.0000000"},
                                                             {0.01, u"0.000000"},     {0.1, u"0.00000"},
                                                             {1, u"0.0000"},          {100, u"0.000"}};
    // Zero would otherwise match the first bound and show eight decimals.
    if (amperes == 0)
        return "0.0000";
    for (const auto &[below, mask] : masks) {
        if (amperes < below)
            return formatMask(mask, amperes);
    }
    return platform::formatGeneral(amperes);
}

std::optional<Quantity> culpritOf(int channel)
{
    constexpr quint8 currentFault = 251;
    using enum Quantity;
    constexpr std::array ofBitPair{Voltage, Current, Power, BridgePower, BridgePower};
    // The stop reason is used only while the channel is in Problem; in other states there is no
    // culprit, whatever the reason holds.
    const quint8 reason = shared().status[channel].RF2;
    if (base::stateOf(channel) != records::ChannelState::Problem)
        return std::nullopt;
    if (reason == currentFault || reason == records::StopReason::LostCurrentControl)
        return Current;
    if (reason != records::StopReason::ForSafety)
        return std::nullopt;
    // Two neighbouring bits belong to one quantity and the lowest set bit decides. If that is bit
    // 4, the pair is 4 / 2 = 2, which is Power. A pair beyond the table counts as Voltage.
    const std::size_t pair = std::size_t(std::countr_zero(base::arrays().safety[channel].ProblemBM)) / 2;
    return pair < ofBitPair.size() ? ofBitPair[pair] : Voltage;
}

double fullScaleOf(const ManualSetting &setting)
{
    const records::TVBExtParam &ext = shared().extParams[setting.channel];
    // ECC and ELC have full scales of their own, on which the selected range has no influence.
    return setting.mode == ControlMode::ECC   ? ext.ECCmax
           : setting.mode == ControlMode::ELC ? ext.ELCmax
                                              : rangeMaximum(setting);
}

} // namespace

LiveValues liveValuesOf(const ManualSetting &setting)
{
    constexpr QStringView mask = u"###0.####";
    constexpr double openCircuit = 999.99;
    const records::VBchInfoType &status = shared().status[setting.channel];
    const RawWords raw = rawWordsOf(setting.channel);
    // The status holds the current as a share of the full word, so half of it on a 10 A range is 5
    // A.
    const double amperes = status.current / metrology::fullWord * fullScaleOf(setting);
    const double volts = link::ChannelVoltage(setting.channel, status);
    const double supply = metrology::sideOf(shared().chParms[setting.channel], setting.direction).Vps;
    // The cell's voltage opposes the supply when charging and adds to it when discharging. With a
    // 12 V supply, a 4 V cell and 2 A, the bridge takes 8 V and 16 W in charge, 16 V and 32 W in
    // discharge.
    const double bridgeVolts = setting.direction == Direction::Charge ? supply - volts : supply + volts;
    // At zero current the resistance would be a division by zero, so a fixed figure is shown.
    // Without a supply voltage the bridge power stays empty.
    return {.Iout = "Iout :     " + hexWord(raw.Iout),
            .Iin = "Iin :       " + hexWord(raw.Iin),
            .Vin = "Vin :      " + hexWord(raw.Vin),
            .current = "Curr :   " + currentText(amperes),
            .voltage = "Volt :   " + formatMask(u"###0.0000#", volts),
            .power = "Power: " + formatMask(mask, volts * amperes),
            .resistance = "Resis: " + formatMask(mask, amperes == 0 ? openCircuit : volts / amperes),
            .bridgePower = supply > 0 ? "BrPower: " + formatMask(mask, bridgeVolts * amperes) : QString(),
            .culprit = culpritOf(setting.channel)};
}

QString hexWord(quint16 word)
{
    // Padded to four digits: 255 reads 00FF.
    return QString::asprintf("%04X", word);
}

std::vector<int> lowerRangesOf(int channel)
{
    const records::TVBBrdTypeStruct &board = link::boardOf(channel);
    const bool isMultirange = isOneOf(board.brdType, MultirangeBoard, FastMultirangeBoard);
    // On these system types the board's special range or kind decides. A multirange board that
    // matches none of the cases, or sits in another system type, offers all three ranges.
    if (isOneOf(+base::settings().SystemType, 0, 4, 7)) {
        if (isMultirange && board.SpecialRange == DualRange)
            return {1};
        if (isMultirange && board.SpecialRange == TripleRange)
            return {3, 1};
        // This must come before the last line, which would give a multirange board of this sort
        // three ranges.
        if (board.SpecialRange == HyperSwitch)
            return {};
        if (board.brdType == H3Brick)
            return {2, 1};
        if (board.brdType == H2Brick)
            return {1};
    }
    return isMultirange ? std::vector{3, 2, 1} : std::vector<int>();
}

std::array<QString, 2> fullScaleTexts(int channel, int range)
{
    const records::TVBChParm &parameters = shared().chParms[channel];
    const double ratio = metrology::ratioOf(parameters.chg, range);
    // Caught before the divisions below.
    if (ratio == 0)
        return {"0", {}};
    // Lower ranges need more decimals. Range 2 gets a fourth fixed one only where the board has
    // all three ranges. A ratio of 10 turns an Imax of 5 A into 0.5 A.
    const bool hasAllRanges = lowerRangesOf(channel).size() == 3;
    const QStringView mask = range == 1                   ? QStringView(u"0.00000##")
                             : range == 2 && hasAllRanges ? QStringView(u"0.0000##")
                                                          : QStringView(u"0.000##");
    return {formatMask(mask, parameters.chg.Imax / ratio), formatMask(mask, parameters.dis.Imax / ratio)};
}

} // namespace engine::calibration
