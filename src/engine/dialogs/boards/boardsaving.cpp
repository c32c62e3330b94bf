#include "engine/dialogs/boards/boardsaving.h"

#include "engine/api/start.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/stores/configstores.h"
#include "engine/dialogs/boards/boardchoices.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "engine/prompts/passworddlg.h"
#include "platform/numbers.h"
#include "platform/oneof.h"
#include "platform/text.h"

namespace engine::dialogs {
namespace {

using base::shared;
using platform::Button;
using platform::Severity;
using records::ChannelState;
using records::TVBBrdTypeStruct;

constexpr int positionCount = 8;
constexpr int multiRangeType = 1;
constexpr float brickWatts = 150;
constexpr passwords::Setting overridePassword{u"BoardSettingsOverride", "VORNEXglint"};

int systemType()
{
    return base::settings().SystemType;
}

QString specialDeviceCodes(const BoardSettings &settings)
{
    QString codes(positionCount, QChar(char16_t(settings.passiveSmartBattery ? PassiveSmb : NoDevice)));
    for (int position = 0; position < std::min<int>(positionCount, settings.specialDevices.size());
         ++position)
        codes[position] = QChar(char16_t(specialDeviceCode(settings.specialDevices[position])));
    return codes;
}

Result<quint16> channelTickUs(double speed, int channels)
{
    constexpr quint16 type1Tick = 1953, type3Tick = 1562;
    if (!(speed > 0))
        return failure("The board speed must be greater than 0.");
    if (link::hasWideBoards())
        return systemType() == 1 ? type1Tick : type3Tick;
    if (systemType() == 4 && speed != std::trunc(speed))
        return failure("The mains frequency must be a whole number.");
    const double tick = systemType() == 4 ? 1000 / (speed / 1000 * channels) : speed * 1000 / channels;
    if (const std::optional<quint16> rounded = platform::roundTo<quint16>(tick); rounded && *rounded != 0)
        return *rounded;
    return failure("No board can run at this speed: each channel's tick must be 1 to 65535 microseconds.");
}

void enterBuild(TVBBrdTypeStruct &board, const BoardSettings &settings)
{
    board.SpecialRange =
        quint8(hasVariableBoards() && !isHBrick(settings.brdType) ? settings.SpecialRange : 0);
    board.brdType = quint8(board.SpecialRange == hyperSwitch ? multiRangeType : settings.brdType);
    board.brkType = 0;
    board.activeChan = quint8((link::hasWideBoards() ? positionCount : settings.channels) - 1);
    platform::setField(board.SpecialDevice, specialDeviceCodes(settings));
    board.RAttn = quint8(systemType() == 3 ? settings.RAttn : 0);
    board.ad_speed = systemType() == 6;
    board.SWFlags &= ~pulseModeFlag;
    if (hasPulseMode(settings.channels) && settings.millisecondPulses)
        board.SWFlags |= pulseModeFlag;
}

bool isFollower(int channel)
{
    for (int master = 0; master < channel; ++master) {
        if (master + shared().combinedChannels[master].NumBlocked >= channel)
            return true;
    }
    return false;
}

void updateChannelStates(int board)
{
    for (const int channel : link::channelsOf(board)) {
        const ChannelState state = base::stateOf(channel);
        const bool isActive = shared().extParams[channel].BrdPos <= shared().boards[board].activeChan;
        if (isActive == (state != ChannelState::NotApplicable))
            continue;
        base::publishState(channel, !isActive             ? ChannelState::NotApplicable
                                    : isFollower(channel) ? ChannelState::Blocked
                                                          : ChannelState::Available);
    }
}

bool confirms(const QString &text, Severity severity)
{
    return platform::ask({.text = text + "Are you sure you want to save board settings?",
                          .severity = severity,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

bool acceptsHighPower(const char *direction, float watts)
{
    const QString warning =
        QString(
            "Serious damage to the Trevik tester can occur by using a channel with a %1 power limit (PBat "
            "safe) of %2W without an H-brick controller.\nIf this board uses Ver. 6 bricks or needs these "
            "settings for some specific reason, please contact Trevik Customer Support.\n")
            .arg(direction, platform::formatMask(u"0.###", watts));
    if (!confirms(warning, Severity::Warning))
        return false;
    const auto typed = platform::askSecret("Override Board Settings Safety", "Please enter password.");
    if (typed && prompts::matchesSetting(overridePassword, *typed))
        return true;
    base::warn("Incorrect password");
    return false;
}

bool acceptsLowPower(float watts)
{
    return confirms(
        QString("H-brick controllers are not intended to be used with low-power (PBat safe of %1W) "
                "channels. Please contact Trevik Customer Support before using the system in this "
                "configuration. ")
            .arg(platform::formatMask(u"0.###", watts)),
        Severity::Question);
}

} // namespace

Result<void> checkBoardIsIdle(int board)
{
    using enum ChannelState;
    for (const int channel : link::channelsOf(board)) {
        if (!platform::isOneOf(shared().positions[channel].Stat, Available, Blocked, NotApplicable)) {
            return failure(QString("Channel %1 is not available. The settings for board %2 are NOT saved.")
                               .arg(base::shownNumber(channel))
                               .arg(board));
        }
    }
    return {};
}

tl::expected<TVBBrdTypeStruct, TimingRefusal> withSettings(TVBBrdTypeStruct board,
                                                           const BoardSettings &settings)
{
    const auto refusal = [](const QString &text) { return tl::unexpected(TimingRefusal{text}); };
    if (channelCountChoices().isEmpty())
        return refusal("The boards of this system type have no settings to save.");
    if (settings.channels == 0 || settings.brdType < 0)
        return refusal("Choose the number of active channels and the board type.");

    enterBuild(board, settings);
    const Result<double> speed = readSpeed(settings.speed);
    const Result<quint16> tick =
        speed.and_then([&](double number) { return channelTickUs(number, board.activeChan + 1); });
    if (!tick)
        return refusal(tick.error());
    board.minorTic = *tick;
    const auto timed = settings.timing ? enterUserTiming(board, *speed, *settings.timing)
                                       : enterDefaultTiming(board, *speed);
    return timed.map([&] { return board; });
}

Result<void> saveBoard(int board, const TVBBrdTypeStruct &record)
{
    if (const Result<void> idle = checkBoardIsIdle(board); !idle)
        return idle;
    const TVBBrdTypeStruct before = std::exchange(shared().boards[board], record);
    if (const Result<void> stored = base::StoreBrdCfg(board); !stored) {
        shared().boards[board] = before;
        return stored;
    }
    if (!link::hasWideBoards())
        updateChannelStates(board);
    link::SendBoardConfig(board);
    return {};
}

bool QuitBdPwrSelection(int Chan, int BrdType)
{
    const float charge = shared().chParms[Chan].chg.Plim, discharge = shared().chParms[Chan].dis.Plim;
    if (isHBrick(BrdType))
        return charge < brickWatts ? !acceptsLowPower(charge)
                                   : discharge < brickWatts && !acceptsLowPower(discharge);
    if (systemType() == 7)
        return false;
    return charge > brickWatts ? !acceptsHighPower("charge", charge)
                               : discharge > brickWatts && !acceptsHighPower("discharge", discharge);
}

} // namespace engine::dialogs
