#include "engine/start/channel/reset.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/channel/underway.h"
#include "engine/start/events.h"
#include "engine/start/files/archive.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/fromarchive.h"
#include "engine/start/files/regimefiles.h"
#include "engine/start/preparation/voltagedivider.h"
#include "engine/start/request/pendingstart.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/system.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

enum Event : int { Archived = 5, WasReset = 6, RoutineFailed = 102, DataFileLeft = 546 };

bool stands(link::Mode mode)
{
    return mode == link::Mode::Idle || mode >= link::Mode::Problem;
}

bool isBankConnected(int channel)
{
    constexpr u8 bankRelays = 0x0C;
    return base::arrays().auxBlocks[channel].AsSettings.PortB & bankRelays;
}

void pollUntil(int channel, int maxPolls, qint16 caller, const auto &done)
{
    for (int poll = 0; poll < maxPolls; ++poll) {
        PollTester(qint16(link::boardNumberOf(channel)), 0, caller);
        if (done())
            return;
    }
}

// A channel acts on its stop with its next tick, and only then makes the last record. A hundred polls may
// take less.
void pollUntilStopped(int channel)
{
    constexpr int resetCaller = 6;
    constexpr quint64 longestStopMs = 300;
    const quint64 begin = base::GetTickCount64ms();
    while (!link::pollUntil(channel, resetCaller, stands)
           && link::BoardLinkState(link::boardNumberOf(channel)) != 0
           && base::GetTickCount64ms() - begin < longestStopMs) {
    }
}

void waitForStop(int channel)
{
    constexpr qint16 highPowerResetCaller = 5;
    const int system = base::settings().SystemType;
    if (system == 4) {
        link::WaitPolling(1);
    } else if (system == 5) {
        pollUntil(channel, 1001, highPowerResetCaller, [&] {
            return stands(link::modeOf(shared().status[channel])) && !isBankConnected(channel);
        });
        if (isBankConnected(channel))
            base::ReportSysEvent(
                {.SysEventID = RoutineFailed, .P1 = link::boardNumberOf(channel), .Chan = channel});
    } else {
        pollUntilStopped(channel);
    }
    link::fetchDataPoints(channel);
}

void stopTest(int channel)
{
    neighbours::instruments().stopFRA(channel);
    base::arrays().safety[channel].ProblemBM = 0;
    link::keepStanding(channel); // also if the program ends before the test is put away
    link::finishSetUp(link::boardNumberOf(channel));
    link::stopChannel(channel, link::Until::NextStart);
    neighbours::exec().noteChannelReset(channel);
    waitForStop(channel);

    // The position is changed only now, since the last points belong to the waveform or subroutine too, and
    // is stored as a whole: a test that the program's end leaves here is either intact, or the next run
    // completes its reset.
    VBPositionData &position = shared().positions[channel];
    neighbours::devices().ReleaseEVChamber(channel);
    position.EVchamber = position.SubLvl = position.StSubFlag = 0;
    position.Flags = 0;
    base::publishState(channel, ChannelState::Reset);
}

void freeBoardChannel(int channel)
{
    base::publishState(channel, ChannelState::Reset);
    link::WaitWithDoEvents(0.01);
    link::terminateTest(channel, link::Afterwards::Available);
    link::WaitPolling(0.011);
    link::SendRelayDefault(channel);
    // The next status may take a while, and by the last one the channel would be suspended or completed
    // again.
    shared().status[channel].RF1 &= u8(~modeCodeMask);
    base::publishState(channel, ChannelState::Available);
}

} // namespace

void ClearChannelPosition(int channel)
{
    VBPositionData &position = shared().positions[channel];
    position = {.Stat = position.Stat, .SMBbrd = position.SMBbrd, .SMBpos = position.SMBpos};
    shared().positionExts[channel] = {};
    base::publishState(channel, ChannelState::Available, base::Stored::Later);
}

void putTestAway(int channel, const Archiving &archiving)
{
    dropPendingStart(channel);
    dropUnstartedCopy(channel);
    // What could not be archived stays where it is: it may be the only copy.
    if (!archiveChannelFilesAs(channel, archiving)) {
        const QString name = base::ActiveDataFileMask(channel);
        reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                     .SysEventID = DataFileLeft,
                                     .UserID = name,
                                     .WinErrorStr = name});
    }
    neighbours::remote().ClearDirectMode(channel);
    DeleteRegimeEntryFiles(channel);
    DeleteActiveProcedureCopies(channel);
    dropCalledFiles(channel);
    base::runningStep(channel).limitSignals = {};
    ClearChannelPosition(channel);
}

Result<void> resetChannel(int channel, const DataFileMover &move)
{
    const UnderWay underWay;
    stopTest(channel);
    link::superviseMeanwhile(); // here, where the board's last answer is a status: a whole tray takes a while
    putTestAway(channel, {.move = move});
    freeBoardChannel(channel);
    neighbours::exec().ClearProcData(channel);
    neighbours::devices().stopRefresh(channel);
    return RestoreVoltageDivider(channel);
}

extern "C" void ResetChan(qint32 channel)
{
    base::guarded(Place::ResetChan, [&]() -> Result<void> {
        const ChannelState state = shared().positions[channel].Stat;
        if (state == ChannelState::Blocked)
            return {};
        reportChannelEvent(channel, {.SysEventType = EventType::Operation,
                                     .SysEventID = state == ChannelState::Completed ? Archived : WasReset});
        return resetChannel(channel);
    });
}

} // namespace engine::start
