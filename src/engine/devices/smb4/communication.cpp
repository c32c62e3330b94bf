#include "engine/devices/smb4/communication.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/refresh/refresh.h"
#include "engine/devices/smb4/events.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/plugins.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/polling.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/wire/requests.h"
#include "engine/watchdogs/events.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/system.h"
#include "records/vocabulary.h"

namespace engine::devices::smb4 {
namespace {

using base::settings;
using base::shared;

constexpr int longestSilenceSeconds = 5;
constexpr quint32 freshMs = 2000;
constexpr int answeringBoard = 10;

struct Watch {
    std::optional<quint32> firstLook;   // a tick
    std::map<int, quint32> unreadSince; // by channel that stands, while its module reads in vain
};

constinit UnitOf<Watch> watch;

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

// A board that doesn't answer at all is the business of the board link. And none is silent while the tester
// itself asks none, as when a user library holds it up.
void checkOlderBoard(int channel, Place place)
{
    if (!base::arrays().smbStatus.has(place.board) || place.position >= positionsPerBoard)
        return;
    const records::TSMBPosStatus &status = link::smbStatusOf(place.board, place.position);
    const bool wasRead = status.TimeOfLastData != 0;
    const quint32 silenceMs = platform::tick32() - (wasRead ? status.TimeOfLastData : *watch->firstLook);
    if (silenceMs > longestSilenceSeconds * 1000 + link::sinceLastRound().count()
        && link::BoardLinkState(link::boardNumberOfSmb(place.board)) >= answeringBoard)
        stop(channel, place, Event::BatteryLost);
    else if (wasRead && status.State != 0 && !link::isReading(status.State))
        stop(channel, place, Event::ClientFailed, status.State);
}

struct Reading {
    bool isTried, succeeds;
};

// A refresh wakes its battery only when the test is resumed, and needs no more than the module.
Reading readingOfModule(int channel)
{
    const std::optional<Place> place = placeOfChannel(channel);
    const TSMB4PosStatus *module = place ? positionStatus(*place) : nullptr;
    const auto times = module ? module->times() : TSMB4PosStatus::Times();
    const auto isFresh = [](qint64 time) { return base::PerfCounterUs() - time < freshMs * 1000LL; };
    return {isFresh(times.LastData_us),
            isFresh(refresh::wakesBattery(channel) ? times.LastRx_us : times.LastReadAllData_us)};
}

Reading readingOfOlderBoard(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    const int board = position.SMBbrd - 1;
    if (!base::arrays().smbStatus.has(board) || position.SMBpos >= positionsPerBoard)
        return {true, true}; // as far as anybody looks
    const records::TSMBPosStatus &status = link::smbStatusOf(board, position.SMBpos);
    const bool reads = status.State == 0 || link::isReading(status.State);
    return {reads, reads && platform::tick32() - status.TimeOfLastData < freshMs};
}

} // namespace

Unit &communicationUnit()
{
    return watch;
}

void CheckSmbCommunication()
{
    watch->firstLook = watch->firstLook.value_or(platform::tick32());
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!dependsOnBattery(channel) || !isTesting(channel))
            continue;
        watch->unreadSince.erase(channel);
        const records::VBPositionData &position = shared().positions[channel];
        const Place place{position.SMBbrd - 1, position.SMBpos};
        settings().SMB4_Boards > 0 ? checkModule(channel, place) : checkOlderBoard(channel, place);
    }
}

// A battery may sleep until it is charged. If it isn't there at all, the audit stops the test and says so.
bool awaitBattery(int channel)
{
    constexpr quint32 patienceMs = 15'000;
    if (!dependsOnBattery(channel))
        return false;
    const Reading reading =
        settings().SMB4_Boards > 0 ? readingOfModule(channel) : readingOfOlderBoard(channel);
    if (reading.succeeds || !reading.isTried) {
        watch->unreadSince.erase(channel);
        return !reading.succeeds;
    }
    const quint32 now = platform::tick32();
    return now - watch->unreadSince.try_emplace(channel, now).first->second < patienceMs;
}

} // namespace engine::devices::smb4
