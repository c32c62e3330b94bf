/*
 * Stops channels that lose an auxiliary or smart-battery board they depend on, and holds back
 * those about to start while such a board is away. The link supervision calls AuxOrSmbBoardFailed
 * at each pass for which a board counts as lost, and noteReturn once it answers again. The times
 * of returns let a channel whose own board has just come back wait briefly for the other one.
 * Stops of tests are noted with their time, so that justStoppedForOtherBoards can list those that
 * nothing else has touched since. Board numbers run through channel boards, then auxiliary, then
 * smart-battery boards.
 */
#include "engine/link/supervision/otherboards.h"

#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <map>

namespace engine::link {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int auxBoardFailedEvent = 541, smbBoardFailedEvent = 542;
constexpr quint64 momentMs = 5000; // smart-battery boards are asked every two seconds only

struct Stop {
    quint64 atMs;
    int wishes; // that the channel stands
};

struct State {
    std::map<int, quint64> returnedAtMs;                 // by board
    // The value is the time at which the waiting board came back, not that of the loss.
    std::map<std::pair<int, int>, quint64> waitsSinceMs; // by a lost board and one that is back before it
    std::map<int, Stop> stops;                           // by channel
};

constinit UnitOf<State> state;

bool isRecent(quint64 ms)
{
    return base::GetTickCount64ms() - ms < momentMs;
}

// A board that is just back waits for the lost one, but once for each loss: the cells of a board that keeps
// dropping out would be driven unwatched.
bool takeWaitFor(int lostBoard, int board)
{
    // try_emplace keeps the first time noted for this pair. If the board returns at 10000 ms, the
    // wait ends at 15000; should it drop out and return at 20000 while the other is still lost,
    // the old entry stands and there is no second wait.
    const auto returned = state->returnedAtMs.find(board);
    return returned != state->returnedAtMs.end()
           && isRecent(state->waitsSinceMs.try_emplace({lostBoard, board}, returned->second).first->second);
}

// A channel looks active until its next status has come, and one stop is enough.
bool decideToStop(int channel, int lostBoard)
{
    // The wait is asked for last, since asking notes it: a channel that wouldn't be stopped anyway
    // must not use it up.
    const bool isActive = shared().positions[channel].Stat == Active && isRunning(channel);
    return ((isActive && !standsForPowerFailure(channel)) || isDrivenRemotely(channel))
           && !hasBeenStopped(channel) && !takeWaitFor(lostBoard, boardNumberOf(channel));
}

void stop(int channel, ProblemBit reason, int event, int boardOfItsKind, int input = 0)
{
    if (neighbours::watchdogs().suspendForPowerFailure(channel))
        return;
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = event,
                          .P1 = boardOfItsKind,
                          .P2 = input,
                          .Brd = boardNumberOf(channel),
                          .Chan = channel});
    // Taken before the stop, so that it tells how the channel was driven when the board was lost.
    const bool isTest = !isDrivenRemotely(channel);
    stopForSafety(channel, reason);
    // The wishes are read after the stop and so include its own. Any later change to them shows
    // that something else has acted on the channel.
    if (isTest) // or else its partner program has to drive it anew
        state->stops.insert_or_assign(channel, Stop{base::GetTickCount64ms(), standstillWishes(channel)});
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
    // Analog inputs count from 1 and 0 means none, whereas digital pins count from 0. With 8
    // inputs a board, input 8 would lie on board 0 and input 9 on board 1.
    const auto liesOnIt = [&](int input) {
        return input > 0 && (input - 1) / records::auxInputsPerBoard == auxBoard;
    };
    std::vector<quint16> inputs = base::arrays().auxAssignments[channel].AbsAuxPos;
    // A negative setting is raised to 0 first, as the cast would turn -1 into input 65535.
    inputs.push_back(quint16(std::max<qint16>(shared().chParms[channel].chg.TempMaxChanTemp, 0)));
    if (const auto input = std::ranges::find_if(inputs, liesOnIt); input != inputs.end())
        return *input;
    // An optional that holds 0 still counts as true, so callers must test whether there is a
    // value, not the number.
    if (readsDigitalInputsOf(auxBoard, channel) || hasOutputsOn(auxBoard, channel))
        return 0;
    return {};
}

void stopUsersOfAuxBoard(int auxBoard)
{
    const int board = shared().boards.count() + auxBoard;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (const auto line = lineOn(auxBoard, channel); line && decideToStop(channel, board))
            stop(channel, AuxBoardLost, auxBoardFailedEvent, auxBoard, *line);
    }
}

bool dependsOnSmbBoard(int smbBoard, int channel)
{
    // SMBbrd counts from 1, so a channel with 0 there depends on no board. Under LostSmbStopsTest
    // the channel's own flag has no say; under the two choice options it exempts the channel, and
    // any other option stops nothing.
    const int option = base::settings().LostSMBOption;
    const records::VBPositionData &position = shared().positions[channel];
    const bool outlastsIt = position.SmartBatteryFlags & records::outlastsSmartBatteryFlag;
    return position.SMBbrd == smbBoard + 1
           && (option == records::LostSmbStopsTest
               || (isOneOf(option, records::LostSmbChoiceIsOff, records::LostSmbChoiceIsOn) && !outlastsIt));
}

// Stops one channel at each pass.
void stopUserOfSmbBoard(int smbBoard)
{
    const int board = boardNumberOfSmb(smbBoard);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (dependsOnSmbBoard(smbBoard, channel) && decideToStop(channel, board))
            return stop(channel, SmbBoardLost, smbBoardFailedEvent, smbBoard);
    }
}

} // namespace

Unit &otherBoardsUnit()
{
    return state;
}

// True while a board that the channel needs isn't there. Unlike the stop of a running channel,
// this also counts auxiliary outputs that the channel is yet to get. Only when all boards are
// there is the battery asked for.
bool awaitOtherBoards(int channel)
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
    return neighbours::batteries().awaitBattery(channel);
}

void AuxOrSmbBoardFailed(int board)
{
    // With 4 channel boards and 2 auxiliary ones, board 5 is auxiliary board 1 and board 6 is
    // smart-battery board 0. A channel board gives negative indexes.
    const int auxBoard = board - shared().boards.count();
    const int smbBoard = auxBoard - shared().auxBoards.count();
    if (shared().auxBoards.has(auxBoard))
        stopUsersOfAuxBoard(auxBoard);
    else if (base::arrays().smbStatus.has(smbBoard))
        stopUserOfSmbBoard(smbBoard);
}

void noteReturn(int board)
{
    state->returnedAtMs.insert_or_assign(board, base::GetTickCount64ms());
    // Ends this loss, so that the next one grants the other boards a new wait.
    std::erase_if(state->waitsSinceMs, [=](const auto &each) { return each.first.first == board; });
}

std::vector<int> justStoppedForOtherBoards()
{
    std::vector<int> channels;
    for (const auto &[channel, stop] : state->stops) {
        // Old entries stay in the map and are passed over by their age; a new stop of the channel
        // replaces its entry.
        if (isRecent(stop.atMs) && stop.wishes == standstillWishes(channel) && mustStand(channel))
            channels.push_back(channel);
    }
    return channels;
}

} // namespace engine::link
