#include "engine/link/supervision/lostboards.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/shellstatus.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "records/position.h"
#include "records/suspending.h"

namespace engine::link {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int supervisionPlace = 870;
constexpr int boardLostEvent = 31, boardBackEvent = 32;

enum class Link { Unknown, Lost, Alive };

Link linkOf(int slot, quint8 state)
{
    if (state <= LinkRecord::inLoader)
        return Link::Lost;
    return state == LinkRecord::neverAnswered || slot == *shared().downloadBoard ? Link::Unknown
                                                                                 : Link::Alive;
}

void noteLink(int board, bool lost)
{
    if (std::exchange(base::arrays().boardComms[board].Failed, lost) != lost) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = lost ? boardLostEvent : boardBackEvent,
                              .Brd = board});
        if (!lost)
            noteReturn(board);
    }
}

// Whether a test, or its next procedure, waits to be loaded or started, for its battery's refresh or for the
// operator's resume. It then also waits for its board, and keeps its state, by which an alarm or a shutdown
// finds it.
bool isBetweenProcedures(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    const bool isIdle = modeOf(shared().status[channel]) == Mode::Idle;
    return isOneOf(position.Stat, Start, SMBRefresh)
           || (position.Stat == Starting && (isIdle || mustLoad(position)))
           || (isOneOf(position.Stat, Suspended, ShutDown) && isIdle);
}

void followLink(int channel, Link link)
{
    const records::ChannelState state = shared().positions[channel].Stat;
    if (link == Link::Lost && !isOneOf(state, PowerFail, NoController, Blocked, NotUsed, NotApplicable)
        && !isBetweenProcedures(channel)
        && !(awaitsSetUp(boardNumberOf(channel)) && neighbours::start().isResumeDue(channel))) {
        base::publishState(channel, NoController);
        // A board that is reset forgets that the channel stood.
        if (isOneOf(state, Suspended, ShutDown) && !neighbours::start().isResumeDue(channel))
            keepStanding(channel);
    } else if (link == Link::Alive && state == NoController) {
        base::publishState(channel, Available);
    }
}

// A board may get its image from its processor board while the program doesn't run, and would come up without
// its tests.
void noteLossOfTests(int board)
{
    if (awaitsSetUp(board) && hasBinFooter(board) && !isPolling())
        base::guarded(supervisionPlace, [&] { return forgetBinFooter(board); });
}

// The cells of the board's own channels stand by themselves.
void suspendCellsOnContactsOf(int board)
{
    bool isFirst = true;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board || contactBoardOf(channel) != board
            || !(runsOrWillRun(channel) || mayRunOutOfReach(channel)))
            continue;
        stopChannel(channel, Until::Resumed);
        pollDueBoards();
        if (std::exchange(isFirst, false))
            base::ShowSafeMessage(
                QString("Board %1 was reset, which has opened contacts of cells on board %2. Their "
                        "channels, from %3 on, are suspended. Resume their tray.")
                    .arg(board + 1)
                    .arg(boardNumberOf(channel) + 1)
                    .arg(base::shownNumber(channel)));
    }
}

} // namespace

bool isThere(int board)
{
    return BoardLinkState(board) == LinkRecord::healthy && !hasLostOutputs(board) && !isBeingSetUp(board);
}

bool isRunning(int channel)
{
    const int board = boardNumberOf(channel);
    return runs(modeOf(shared().status[channel])) && isThere(board);
}

void superviseBoardLinks()
{
    const std::array states = GetBoardLinkStates();
    base::Array<Link> links(boardCount());
    const bool canFetchPoints = !isPolling(); // a reset would wipe them out
    for (int board = 0; board < links.count(); ++board) {
        const int slot = BoardSlot(board);
        // Tests go on while another kind of board has its set-up, and may depend on what that reads.
        links[board] = isBeingSetUp(board) && isChannelBoard(board) ? Link::Unknown
                       : awaitsSetUp(board)                         ? Link::Lost
                                                                    : linkOf(slot, states.at(slot));
        if (links[board] != Link::Unknown)
            noteLink(board, links[board] == Link::Lost);
        if (links[board] == Link::Lost)
            AuxOrSmbBoardFailed(board);
        else if (links[board] == Link::Alive && canFetchPoints && resetIfDue(board))
            links[board] = Link::Unknown; // its channels stay as they are, and so do their resumes
        noteLossOfTests(board);
        if (isChannelBoard(board) && hasLostOutputs(board))
            suspendCellsOnContactsOf(board);
    }
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (const int board = boardNumberOf(channel); isChannelBoard(board) && links.has(board))
            followLink(channel, links[board]);
    }
}

} // namespace engine::link
