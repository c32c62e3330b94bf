#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/unserved.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"

namespace engine::link {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int supervisionPlace = 870;
constexpr int supervisionSlot = 9;
constexpr int boardLostEvent = 31;
constexpr int boardBackEvent = 32;
constexpr int lowestAliveState = 2; // below it a board is down, or sits in its loader

void noteLink(int board, bool lost)
{
    if (std::exchange(base::arrays().boardComms[board].Failed, lost) != lost) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = lost ? boardLostEvent : boardBackEvent,
                              .Brd = board});
    }
}

void followLink(int channel, bool lost)
{
    const records::ChannelState state = shared().positions[channel].Stat;
    if (lost && !isOneOf(state, PowerFail, NoController, Blocked, BadCommunication, NotApplicable))
        publishState(channel, NoController);
    else if (!lost && state == NoController)
        publishState(channel, Available);
}

void superviseLink(int board)
{
    const int state = transport().linkOf({quint8(board)}).state;
    const bool lost = state < lowestAliveState;
    if (state == LinkRecord::neverAnswered || (!lost && board == *shared().downloadBoard))
        return;
    noteLink(board, lost);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board)
            followLink(channel, lost);
    }
}

} // namespace

extern "C" void UpdateStat()
{
    if (!base::isBound())
        return;
    const base::ProfileBracket bracket(supervisionSlot);
    base::guarded(supervisionPlace, [] {
        reportUnservedEquipment();
        for (int board = 0; board < shared().boards.count(); ++board)
            superviseLink(board);
    });
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        base::guarded(supervisionPlace, [&] {
            const records::VBchInfoType &status = shared().status[channel];
            UpdateChannelState(int(modeOf(status)), status.RF2, channel);
        });
    }
}

} // namespace engine::link
