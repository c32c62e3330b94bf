#include "engine/devices/smb4/communication.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/refresh/refresh.h"
#include "engine/devices/smb4/events.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/plugins.h"
#include "engine/link/commands/commands.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/wire/requests.h"
#include "engine/watchdogs/events.h"
#include "records/vocabulary.h"

namespace engine::devices::smb4 {
namespace {

using base::settings;
using base::shared;

constexpr int longestSilenceSeconds = 5;
constexpr quint32 freshMs = 2000;
constexpr int answeringBoard = 10;

constinit UnitOf<std::optional<quint32>> firstLook; // a tick

bool dependsOnBattery(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    return settings().SystemType == 0 && position.SMBbrd != 0
           && settings().LostSMBOption < records::LostSmbNeverStops
           && (settings().LostSMBOption == records::LostSmbStopsTest
               || !(position.SmartBatteryFlags & records::outlastsSmartBatteryFlag));
}

bool isTesting(int channel)
{
    return shared().positions[channel].Stat == records::ChannelState::Active
           && shared().status[channel].RF2 != records::StopReason::OutsideTest && link::isRunning(channel);
}

void stop(int channel, Place place, int event, int moduleState = 0)
{
    watchdogs::reportForChannel(channel, {.SysEventType = base::EventType::Normal,
                                          .SysEventID = event,
                                          .P1 = place.board,
                                          .P2 = place.position,
                                          .P3 = moduleState});
    link::stopForSafety(channel, event == Event::BatteryLost ? link::SmbBatteryLost : link::SmbClientFailed);
}

// After a restart of the program the silence counts from the start of the link, and for a plug-in from when
// all of them can have had their turn to be loaded.
void checkModule(int channel, Place place)
{
    if (linkState().startTime_us == 0)
        return;
    const int turns = setupOf(place).plugin.QSCI_Configured ? linkState().pluginsAtStart : 0;
    const qint64 dueUs = linkState().startTime_us + turns * pluginTaskIntervalMs * 1000LL;
    const qint64 silenceUs =
        std::min(GetTimeSinceLastReadAllData_us(place.board, place.position), base::PerfCounterUs() - dueUs);
    if (silenceUs / 1'000'000 > longestSilenceSeconds)
        stop(channel, place, Event::BatteryLost);
}

// A board that doesn't answer at all is the business of the board link.
void checkOlderBoard(int channel, Place place)
{
    if (!base::arrays().smbStatus.has(place.board) || place.position >= positionsPerBoard)
        return;
    const records::TSMBPosStatus &status = link::smbStatusOf(place.board, place.position);
    const bool wasRead = status.TimeOfLastData != 0;
    if (platform::tick32() - (wasRead ? status.TimeOfLastData : **firstLook) > longestSilenceSeconds * 1000u
        && link::BoardLinkState(link::boardNumberOfSmb(place.board)) >= answeringBoard)
        stop(channel, place, Event::BatteryLost);
    else if (wasRead && status.State != 0 && !link::isReading(status.State))
        stop(channel, place, Event::ClientFailed, status.State);
}

// A refresh wakes its battery only when the test is resumed, and needs no more than the module.
bool isReadByModule(int channel)
{
    const std::optional<Place> place = placeOfChannel(channel);
    const TSMB4PosStatus *module = place ? positionStatus(*place) : nullptr;
    const auto times = module ? module->times() : TSMB4PosStatus::Times();
    const qint64 last = refresh::wakesBattery(channel) ? times.LastRx_us : times.LastReadAllData_us;
    return base::PerfCounterUs() - last < freshMs * 1000LL;
}

bool isReadByOlderBoard(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    const int board = position.SMBbrd - 1;
    if (!base::arrays().smbStatus.has(board) || position.SMBpos >= positionsPerBoard)
        return true; // as far as anybody looks
    const records::TSMBPosStatus &status = link::smbStatusOf(board, position.SMBpos);
    return (status.State == 0 || link::isReading(status.State))
           && platform::tick32() - status.TimeOfLastData < freshMs;
}

} // namespace

Unit &communicationUnit()
{
    return firstLook;
}

void CheckSmbCommunication()
{
    *firstLook = firstLook->value_or(platform::tick32());
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!dependsOnBattery(channel) || !isTesting(channel))
            continue;
        const records::VBPositionData &position = shared().positions[channel];
        const Place place{position.SMBbrd - 1, position.SMBpos};
        settings().SMB4_Boards > 0 ? checkModule(channel, place) : checkOlderBoard(channel, place);
    }
}

bool lacksBattery(int channel)
{
    return dependsOnBattery(channel)
           && !(settings().SMB4_Boards > 0 ? isReadByModule(channel) : isReadByOlderBoard(channel));
}

} // namespace engine::devices::smb4
