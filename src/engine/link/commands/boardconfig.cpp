/*
 * Builds a channel board's configuration from the settings and the shared board table and sends it
 * as one request. The switching delays are checked on the way, and illegal ones are reported
 * before the message goes out.
 */
#include "engine/link/commands/boardconfig.h"

#include "boards/configuration.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/system.h"

namespace engine::link {
namespace {

using base::shared;

constexpr int configPlace = 710;
constexpr int illegalTimingEvent = 77;

SwitchingDelays checkedDelays(int number)
{
    // The delays are returned whether legal or not; areLegal travels with them into the
    // configuration.
    const SwitchingDelays delays = switchingDelays(shared().boards[number], IsHighPowerBoard(number));
    if (!delays.areLegal) {
        base::ReportSysEvent({.SysEventID = illegalTimingEvent,
                              .P1 = delays.isolation,
                              .P2 = delays.change,
                              .P3 = delays.powerOff,
                              .Brd = number,
                              .DisplayedEvent = true});
        base::showNextEvent();
    }
    return delays;
}

void enterType5Fields(Configuration &configuration, int board)
{
    configuration.type5Options = platform::valueAt<decltype(configuration.type5Options)>(
        platform::bytesOf(base::settings()), offsetof(records::TSystemRecord, RTG_DAC_hold_ticks));
    for (const int channel : channelsOf(board)) {
        // The lowest three bits of BrdPos choose the bit: position 2 sets 1 << 2 = 4, and position
        // 10 would set the same one.
        if (base::stateOf(channel) != records::ChannelState::NotUsed)
            configuration.usedPositions |= quint8(1 << (shared().extParams[channel].BrdPos & 7));
    }
}

} // namespace

bool SendBoardConfig(int board)
{
    return base::guarded(configPlace, false, [&] {
        // A board without a first channel is sent nothing, and that counts as success.
        if (!channelAt(board, 0))
            return true;
        // Must be set before the configuration takes this board's entry, or the request would miss
        // it.
        shared().boards[board].ad_speed = base::settings().SystemType == 6;
        Configuration configuration{base::settings().SystemType, shared().boards[board],
                                    checkedDelays(board)};
        if (base::settings().SystemType == 5)
            enterType5Fields(configuration, board);
        return wasAnswered(SendBoardMessage(configurationRequest(board, configuration)));
    });
}

} // namespace engine::link
