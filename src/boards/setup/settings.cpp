/*
 * Builds a channel board's record from the operator's choices and finds the power limits and
 * ranges that deserve a word before or after saving. withSettings works on its own copy of the
 * record: the flags and codes are filled in first and the tick last, so a speed that is refused
 * yields a message and no half-changed record. powerDoubt and rangesToSetUp change nothing; they
 * return texts for the caller to show, or nothing.
 */
#include "boards/setup/settings.h"

#include "boards/frame.h"
#include "boards/setup/choices.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"

namespace boards {
namespace {

using records::TVBBrdTypeStruct;

constexpr int positionCount = 8;
constexpr int multiRangeType = 1;
constexpr double brickWatts = 150;

// One character for each of the eight positions. Positions beyond the list keep the filler, so
// with two devices the last six are passive Smart Battery or no device.
QString specialDeviceCodes(const BoardSettings &settings)
{
    QString codes(positionCount, QChar(char16_t(settings.passiveSmartBattery ? PassiveSmb : NoDevice)));
    for (int position = 0; position < std::min<int>(positionCount, settings.specialDevices.size());
         ++position)
        codes[position] = QChar(char16_t(specialDeviceCode(settings.specialDevices[position])));
    return codes;
}

// The time one channel gets, in whole microseconds. The speed is the period of the whole board in
// ms, or on system type 4 the mains frequency in Hz: 10 ms over 8 channels gives 1250, and 50 Hz
// over 4 channels gives 5000.
Result<quint16> channelTickUs(int systemType, double speed, int channels)
{
    constexpr quint16 type1Tick = 1953, type3Tick = 1562;
    // Written as a negation so that NaN is refused too.
    if (!(speed > 0))
        return failure("The board speed must be greater than 0.");
    if (hasWideBoards(systemType))
        return systemType == 1 ? type1Tick : type3Tick;
    if (systemType == 4 && speed != std::trunc(speed))
        return failure("The mains frequency must be a whole number.");
    const double tick = systemType == 4 ? 1000 / (speed / 1000 * channels) : speed * 1000 / channels;
    // A tick that rounds to 0 is refused as well: 0.001 ms over 8 channels would be 0.125
    // microseconds.
    if (const std::optional<quint16> rounded = platform::roundTo<quint16>(tick); rounded && *rounded != 0)
        return *rounded;
    return failure("No board can run at this speed: each channel's tick must be 1 to 65535 microseconds.");
}

QString highPowerWarning(const char *direction, double watts)
{
    return QString("Serious damage to the Trevik tester can occur by using a channel with a %1 power limit "
                   "(PBat safe) of %2W without an H-brick controller.\nIf this board uses Ver. 6 bricks or "
                   "needs these settings for some specific reason, please contact Trevik Customer Support.\n"
                   "Are you sure you want to save board settings?")
        .arg(direction, platform::formatMask(u"0.###", watts));
}

QString lowPowerWarning(double watts)
{
    return QString("H-brick controllers are not intended to be used with low-power (PBat safe of %1W) "
                   "channels. Please contact Trevik Customer Support before using the system in this "
                   "configuration. Are you sure you want to save board settings?")
        .arg(platform::formatMask(u"0.###", watts));
}

} // namespace

Result<TVBBrdTypeStruct> withSettings(int systemType, TVBBrdTypeStruct board, const BoardSettings &settings)
{
    if (channelCountChoices(systemType).isEmpty())
        return failure("The boards of this system type have no settings to save.");
    // Without this check, 0 channels would be stored below as -1 in an unsigned byte, which is
    // 255.
    if (settings.channels == 0 || settings.brdType < 0)
        return failure("Choose the number of active channels and the board type.");

    // Hundredths of a millisecond are shown, and a speed that nobody has touched stays exactly as it is.
    const bool hasSameSpeed = (hasVariableBoards(systemType) || systemType == 5)
                              && settings.channels == board.activeChan + 1
                              && settings.speed == speedText(systemType, board);
    // The old record is overwritten from here on, so hasSameSpeed has to be found before: it needs
    // the old channel count and tick.
    board.SpecialRange =
        quint8(hasVariableBoards(systemType) && !isHBrick(settings.brdType) ? settings.SpecialRange : 0);
    // Relies on SpecialRange having been settled just above. A hyper switch counts as a multirange
    // board whatever type was chosen.
    board.brdType = quint8(board.SpecialRange == hyperSwitch ? multiRangeType : settings.brdType);
    board.brkType = 0;
    // Stored as the highest channel index: 8 channels become 7. Wide boards get 7 whatever was
    // chosen.
    board.activeChan = quint8((hasWideBoards(systemType) ? positionCount : settings.channels) - 1);
    platform::setField(board.SpecialDevice, specialDeviceCodes(settings));
    board.RAttn = quint8(systemType == 3 ? settings.RAttn : 0);
    board.ad_speed = systemType == 6;
    // Cleared first, so that going back to the short pulses takes effect. The other flags in the
    // byte, such as userTimingFlag, survive.
    board.SWFlags &= ~pulseModeFlag;
    if (hasPulseMode(systemType, settings.channels) && settings.millisecondPulses)
        board.SWFlags |= pulseModeFlag;
    if (settings.powerFailBoard) {
        board.PowerFailFlag &= ~sensesPowerFailure;
        board.PowerFailFlag |= *settings.powerFailBoard ? sensesPowerFailure : 0;
    }
    return readSpeed(settings.speed)
        .and_then([&](double speed) { return channelTickUs(systemType, speed, board.activeChan + 1); })
        .map([&](quint16 tick) {
            // A tick of 1953 on one channel is shown as 1.95 ms and would come back as 1950.
            if (!hasSameSpeed)
                board.minorTic = tick;
            return board;
        });
}

// Exactly 150 W raises no doubt either way. The charge side is looked at first, and the warning
// names the first side that is out of line: an H-brick with 100 W charge and 200 W discharge is
// questioned for its 100 W.
std::optional<PowerDoubt> powerDoubt(int systemType, int brdType, double chargeWatts, double dischargeWatts)
{
    if (isHBrick(brdType)) {
        const double watts = chargeWatts < brickWatts ? chargeWatts : dischargeWatts;
        return watts < brickWatts ? std::optional(PowerDoubt{false, lowPowerWarning(watts)}) : std::nullopt;
    }
    // Comes after the H-brick branch, so low limits are still questioned on this system type.
    if (systemType == 7)
        return std::nullopt;
    if (chargeWatts > brickWatts)
        return PowerDoubt{true, highPowerWarning("charge", chargeWatts)};
    if (dischargeWatts > brickWatts)
        return PowerDoubt{true, highPowerWarning("discharge", dischargeWatts)};
    return std::nullopt;
}

// The text starts with a space because it is made to follow another sentence. A Ratio1 above 1
// means that the ranges already differ in scale, which leaves nothing to ask for.
QString rangesToSetUp(int systemType, int brdType, int SpecialRange, const records::CdParm &charge)
{
    const bool hasOneRange = platform::isOneOf(systemType, 1, 5) || platform::isOneOf(brdType, 0, 4);
    // Channel Settings has no fields for these.
    const bool hasFixedRanges = isHBrick(brdType) && platform::isOneOf(systemType, 6, 7);
    if (hasOneRange || hasFixedRanges || SpecialRange == hyperSwitch || charge.Ratio1 > 1)
        return {};
    return " Enter the currents of its ranges under Channel Settings, and calibrate them.";
}

} // namespace boards
