#include "engine/link/supervision/lostboards.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/batteries.h"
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
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "records/vocabulary.h"

namespace engine::link {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int boardLostEvent = 31, boardBackEvent = 32;
constexpr int auxBoardFailedEvent = 541, smbBoardFailedEvent = 542;
constexpr int lowestAliveState = 2; // below it a board is down, or sits in its loader

enum class Link { Unknown, Lost, Alive };

Link linkOf(int slot, quint8 state)
{
    if (state < lowestAliveState)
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
    }
}

// A test, or its next procedure, waits to be loaded or started, for its battery's refresh or for the
// operator's resume, and then for the board. In its own state an alarm or a shutdown finds it.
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
        // Its board forgets that when it is reset.
        if (isOneOf(state, Suspended, ShutDown) && !neighbours::start().isResumeDue(channel))
            keepStanding(channel);
    } else if (link == Link::Alive && state == NoController) {
        base::publishState(channel, Available);
    }
}

// A channel looks active until its next status has come, and one stop is enough.
bool needsStop(int channel)
{
    return ((shared().positions[channel].Stat == Active && isRunning(channel)) || isDrivenRemotely(channel))
           && !hasBeenStopped(channel);
}

void stop(int channel, ProblemBit reason, int event, int boardOfItsKind, int input = 0)
{
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = event,
                          .P1 = boardOfItsKind,
                          .P2 = input,
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    stopForSafety(channel, reason);
}

bool readsDigitalInputsOf(int auxBoard, int channel)
{
    const auto &lines = base::arrays().digitalLines;
    return base::settings().Special_GUI != records::DigitalIoVariant && lines.has(channel)
           && std::ranges::any_of(lines[channel].DigIN,
                                  [=](int pin) { return pin / digitalInputsPerAuxBoard == auxBoard; });
}

// The analog input that the channel needs there, or 0 for a digital line.
std::optional<int> lineOn(int auxBoard, int channel)
{
    const auto liesOnIt = [&](int input) {
        return input > 0 && (input - 1) / records::auxInputsPerBoard == auxBoard;
    };
    std::vector<quint16> inputs = base::arrays().auxAssignments[channel].AbsAuxPos;
    inputs.push_back(quint16(std::max<qint16>(shared().chParms[channel].chg.TempMaxChanTemp, 0)));
    if (const auto input = std::ranges::find_if(inputs, liesOnIt); input != inputs.end())
        return *input;
    if (readsDigitalInputsOf(auxBoard, channel) || hasOutputsOn(auxBoard, channel))
        return 0;
    return {};
}

void stopUsersOfAuxBoard(int auxBoard)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (const auto line = lineOn(auxBoard, channel); line && needsStop(channel))
            stop(channel, AuxBoardLost, auxBoardFailedEvent, auxBoard, *line);
    }
}

bool dependsOnSmbBoard(int smbBoard, int channel)
{
    const int option = base::settings().LostSMBOption;
    const records::VBPositionData &position = shared().positions[channel];
    const bool outlastsIt = position.SmartBatteryFlags & records::outlastsSmartBatteryFlag;
    return position.SMBbrd == smbBoard + 1
           && (option == records::LostSmbStopsTest
               || (isOneOf(option, records::LostSmbChoiceIsOff, records::LostSmbChoiceIsOn) && !outlastsIt));
}

// One channel at each pass.
void stopUserOfSmbBoard(int smbBoard)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (dependsOnSmbBoard(smbBoard, channel) && needsStop(channel))
            return stop(channel, SmbBoardLost, smbBoardFailedEvent, smbBoard);
    }
}

// Those of its own channels stand by themselves.
void suspendCellsOnContactsOf(int board)
{
    bool isFirst = true;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board || contactBoardOf(channel) != board
            || !(runsOrWillRun(channel) || mayRunOutOfReach(channel)))
            continue;
        stopChannel(channel, true, false);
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
    const bool canFetchPoints = !isPolling(); // which a reset would wipe out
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
        else if (links[board] == Link::Alive && canFetchPoints)
            resetIfDue(board);
        if (isChannelBoard(board) && hasLostOutputs(board))
            suspendCellsOnContactsOf(board);
    }
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (const int board = boardNumberOf(channel); isChannelBoard(board) && links.has(board))
            followLink(channel, links[board]);
    }
}

bool lacksOtherBoards(int channel)
{
    const int first = shared().boards.count(), firstOfBatteries = first + shared().auxBoards.count();
    for (int board = first; board < firstOfBatteries + base::arrays().smbStatus.count(); ++board) {
        const int auxBoard = board - first;
        const bool needsIt = board < firstOfBatteries
                                 ? lineOn(auxBoard, channel) || willHaveOutputsOn(auxBoard, channel)
                                 : dependsOnSmbBoard(board - firstOfBatteries, channel);
        if (needsIt && !isThere(board))
            return true;
    }
    return neighbours::batteries().lacksBattery(channel);
}

void AuxOrSmbBoardFailed(int board)
{
    const int auxBoard = board - shared().boards.count();
    const int smbBoard = auxBoard - shared().auxBoards.count();
    if (shared().auxBoards.has(auxBoard))
        stopUsersOfAuxBoard(auxBoard);
    else if (base::arrays().smbStatus.has(smbBoard))
        stopUserOfSmbBoard(smbBoard);
}

} // namespace engine::link
