#include "engine/link/supervision/channelstate.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/link/unserved.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"

namespace engine::link {
namespace {

using base::shared;
using records::ChannelState;
using enum records::ChannelState;

constexpr int channelCompleteEvent = 4;
constexpr int firstLoggedProblem = 155;
constexpr int problemEventOffset = 195;
constexpr int waitForConfirmation = -2; // of Initialization_Screen

// Others put a channel into these states and take it out again, whatever its board reports.
bool isHeld(ChannelState state)
{
    return isOneOf(state, Selected, Start, PowerFail, NoController, Blocked, RemoteMaintenance,
                   BadCommunication, SMBRefresh);
}

ChannelState stateWhenIdle(int channel, ChannelState state)
{
    if (state == Active)
        neighbours::watchdogs().AuditRaiseFalseDataCount(channel);
    return state >= Active && state <= Reset ? Available : state;
}

ChannelState stateOnProblem(int channel, ChannelState state, int problemCode)
{
    if (state != Problem && problemCode >= firstLoggedProblem) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = problemCode + problemEventOffset,
                              .Brd = boardNumberOf(channel),
                              .Chan = channel});
    }
    return Problem;
}

// The board waits without current; the channel must look neither running nor complete.
ChannelState refuse(int channel, const char *need)
{
    reportUnserved(QString("Channel %1 waits for %2").arg(channel + 1).arg(need), channel);
    return Problem;
}

ChannelState stateAtEndOfProcedure(int channel)
{
    records::VBPositionData &position = shared().positions[channel];
    if (position.SubLvl != 0)
        return refuse(channel, "the return from a subroutine");
    if (position.Stat == Completed || (position.RegimePos != 0 && position.smtbat == 1))
        return position.Stat;
    if (position.RegimePos != 0)
        return refuse(channel, "the next procedure of a regime");
    // Its board was lost and is back, and the end was handled before.
    if (position.Stat == Available && position.smtbat == 1)
        return Completed;

    base::ReportSysEvent({.SysEventType = base::EventType::Operation,
                          .SysEventID = channelCompleteEvent,
                          .P1 = position.smtbat,
                          .P2 = position.RegimePos,
                          .P3 = int(position.Stat),
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    position.smtbat = 1;
    position.StSubFlag = 0;
    neighbours::devices().ReleaseEVChamber(channel);
    position.EVchamber = 0;
    return Completed;
}

ChannelState nextState(int channel, ChannelState state, Mode mode, int RF2)
{
    switch (mode) {
    case Mode::Idle:
        return stateWhenIdle(channel, state);
    case Mode::WaitingForChamber:
        return refuse(channel, "an environmental chamber");
    case Mode::NeedsPc:
        return refuse(channel, "a subroutine, a waveform or an FRA measurement");
    case Mode::Problem:
        return stateOnProblem(channel, state, RF2);
    case Mode::Suspended:
        return isOneOf(state, ShutDown, Starting) ? state : Suspended;
    case Mode::EndOfProcedure:
        return stateAtEndOfProcedure(channel);
    default:
        return Active;
    }
}

} // namespace

void UpdateChannelState(int modeCode, int RF2, int channel)
{
    const ChannelState state = shared().positions[channel].Stat;
    if (state == Start && base::settings().Initialization_Screen == waitForConfirmation
        && !*shared().startPending)
        *shared().startPending = records::wordTrue;
    if (!isHeld(state)) {
        if (const ChannelState next = nextState(channel, state, Mode(modeCode), RF2); next != state)
            publishState(channel, next);
    }
    base::frontEnd().SetActiveColors(channel, modeCode);
}

void publishState(int channel, ChannelState state)
{
    shared().positions[channel].Stat = state;
    publish(channel);
}

void publish(int channel)
{
    base::frontEnd().UpdateMsGrd(channel);
    neighbours::start().SetPosStatusDLL(channel);
}

} // namespace engine::link
