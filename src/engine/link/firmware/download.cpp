#include "engine/link/firmware/download.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/commands/filetransfer.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/libraries.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

#include <map>
#include <set>

namespace engine::link {
namespace {

using base::settings;
using base::shared;
using neighbours::ReloadOutcome;
using records::ChannelState;

constexpr int moduleImagePlace = 420, wordPairPlace = 450, downloadPlace = 750;
constexpr int downloadEvent = 1, calibrationResentEvent = 67;
constexpr int noDownload = -1;
constexpr quint8 wordPairCommand = 19, digitalOutCommand = 6, auxConfigCommand = 7;
constexpr double settleSeconds = 0.1;

struct State {
    std::set<int> boardsWithoutImage; // they go on asking with every poll
    std::set<int> dueResets;          // of channel boards that were out of reach
    std::map<int, quint64>
        nextTriesMs; // for boards that have not got their image from their processor boards
};

constinit UnitOf<State> state;

const base::TBoardComms &commsOf(int board)
{
    return base::arrays().boardComms[board];
}

// Channel boards of system type 7 get theirs from their processor boards, the EDA board from its own link.
bool needsImageFromHere(int board)
{
    return commsOf(board).BoardType != EdaBoard && !(isChannelBoard(board) && settings().SystemType >= 7);
}

bool takesPacedDownload(int board)
{
    return isChannelBoard(board) && settings().SystemType == 0 && takesSecondGenImage(board)
           && commsOf(board).CommType != base::TBoardComms::udp;
}

bool setUpChannelBoard(int board)
{
    if (settings().SystemType == 6)
        WaitPolling(settleSeconds);
    if (isOneOf(+settings().SystemType, 6, 7))
        neighbours::devices().ProgramAuxBoards();
    WaitPolling(settings().SystemType == 7 ? 2 * settleSeconds : settleSeconds);
    return configureChannelBoard(board);
}

bool isInLoader(int board)
{
    constexpr quint8 inLoader = 1; // as a link state
    return GetBoardLinkStates().at(BoardSlot(board)) == inLoader;
}

// There is no image to send to such a board, so another try at once would only hold up the others.
void noteOutcome(int board)
{
    constexpr quint64 pauseMs = 30'000;
    if (!isChannelBoard(board) || needsImageFromHere(board) || !isInLoader(board)) {
        state->nextTriesMs.erase(board);
        return;
    }
    if (!state->nextTriesMs.contains(board))
        base::ShowSafeMessage(QString("Board %1 has not got its firmware from its processor board, and its "
                                      "tests stand still. Check both boards.")
                                  .arg(board + 1));
    state->nextTriesMs[board] = base::GetTickCount64ms() + pauseMs;
}

// The image of the modules behind a board of the second or third generation.
void sendSmbFirmware(int board)
{
    base::guarded(moduleImagePlace, [&]() -> Result<void> {
        const int generation = commsOf(board).SMBtype;
        if (generation < 2)
            return {};
        return SendFileToBoard(board, shared().paths.TrevikPath
                                          + (generation == 2 ? "\\SMB2_CAN.hex" : "\\SMB3.hex"));
    });
}

void setUpAuxBoard(int board)
{
    SendAuxDownloadNotice(board);
    WaitPolling(settleSeconds);
    for (int auxBoard = 0; auxBoard < shared().auxBoards.count(); ++auxBoard)
        SendAuxDownloadNotice(shared().boards.count() + auxBoard);
}

void setUpThirdGenerationServer(int board)
{
    const int smbBoard = board - shared().boards.count() - shared().auxBoards.count();
    WaitPolling(settleSeconds);
    ShowStatusText(QString("Setting SMB3 server: %1").arg(board + 1));
    SendBoardWordPair(board, 1, base::arrays().smbSetup[smbBoard].Pos[0].Pos[0].ClientPingPeriod);
    WaitPolling(0.01);
    ShowStatusText(QString("Downloading SMB3 client to: %1").arg(board + 1));
    sendSmbFirmware(board);
    ShowStatusText(" ");
}

void setUpSmartBatteryBoard(int board)
{
    if (commsOf(board).SMBtype == 3)
        return setUpThirdGenerationServer(board);
    if (commsOf(board).SMBtype == 2) {
        WaitPolling(2 * settleSeconds);
        SendBoardWordPair(board, 0, 0);
        sendSmbFirmware(board);
    }
    WaitPolling(settleSeconds);
    ReloadSmbBoardScanLists(board);
}

Result<void> download(int board)
{
    if (needsImageFromHere(board)) {
        if (const auto sent = SendFileToBoard(board, FirmwareFileName(board)); !sent)
            return sent;
    }
    if (isChannelBoard(board)) {
        if (!setUpChannelBoard(board))
            return {};
    } else if (commsOf(board).BoardType == AuxInputBoard) {
        setUpAuxBoard(board);
    } else if (commsOf(board).BoardType != EdaBoard) {
        setUpSmartBatteryBoard(board);
    }
    return RefreshBinFooter(board);
}

bool calibrate(int channel)
{
    const neighbours::Start &calls = neighbours::start();
    calls.SendCal(channel);
    if (settings().SystemType == 5)
        WaitPolling(0.05);
    const int fault = settings().SystemType == 1 ? 0 : calls.CheckCal(channel);
    if (fault == 0)
        return true;
    WaitPolling(settleSeconds);
    calls.SendCal(channel);
    base::ReportSysEvent(
        {.SysEventID = calibrationResentEvent, .P1 = fault, .Brd = boardNumberOf(channel), .Chan = channel});
    return calls.CheckCal(channel) == 0;
}

// A few lost answers are no proof that it is not.
bool isInReach(int board)
{
    MsgType poll;
    BuildPollMessage(board, poll);
    while (!isOneOf(BoardLinkState(board), 0, LinkRecord::healthy)) {
        SendBoardMessage(poll, {.TimeOutMS = commsOf(board).PingTimeOut});
        pollDueBoards();
    }
    return BoardLinkState(board) != 0;
}

// The resume loads it anew.
void keepTestForResume(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    // The next line of a regime counts as over, too, until it is started.
    const bool isOver = position.Stat == ChannelState::Completed
                        || (position.smtbat == 1 && position.Stat != ChannelState::Starting);
    if (position.Stat == ChannelState::Start || isOver || !base::hasActiveDataFile(channel))
        return;
    keepStanding(channel);
    base::publishState(channel, ChannelState::Suspended);
    base::ShowSafeMessage(
        QString("Board %1 was reset, and could not get the test of channel %2 back. See to the "
                "cause, then resume the channel.")
            .arg(boardNumberOf(channel) + 1)
            .arg(base::shownNumber(channel)));
}

// With its test. Nothing when the board falls silent meanwhile, or sits in its loader.
std::optional<ReloadOutcome> setUpChannel(int board, int channel)
{
    constexpr int attempts = 3;
    for (int attempt = 1;; ++attempt) {
        const ReloadOutcome outcome =
            calibrate(channel) ? neighbours::start().reloadAfterReset(channel) : ReloadOutcome::Failed;
        // A moment's silence is enough for the board to miss it. Other failures would only come again.
        const bool hasMissedIt =
            outcome == ReloadOutcome::Failed && BoardLinkState(board) != LinkRecord::healthy;
        if (!isInReach(board) || isInLoader(board))
            return std::nullopt;
        if (!hasMissedIt || attempt == attempts) {
            if (outcome == ReloadOutcome::Failed)
                keepTestForResume(channel);
            return outcome;
        }
    }
}

// Returns the channels whose tests were interrupted; nothing when the board falls silent meanwhile.
std::optional<std::vector<int>> setUpChannels(int board)
{
    const int type = settings().SystemType;
    std::vector<int> interrupted;
    for (const int channel : channelsOf(board)) {
        const std::optional outcome = setUpChannel(board, channel);
        if (!outcome) {
            state->dueResets.insert(board);
            return std::nullopt;
        }
        if (*outcome == ReloadOutcome::WasInterrupted)
            interrupted.push_back(channel);
        base::guarded(downloadPlace, superviseAlarmInputsMeanwhile);
        WaitPolling(type >= 1 && type <= 5 ? 0.02 : settleSeconds);
    }
    return interrupted;
}

void sendToAuxUnit(int board, QStringView unit, quint8 command, std::array<quint8, 4> parameters)
{
    MsgType message = boardRequest(board, command);
    platform::setField(message.NormMsg.ProgBrd.SourceMAC, unit);
    message.NormMsg.ProgBrd.Len = 0x400;
    putBytes(message, parametersOffset, platform::bytesOf(parameters));
    SendBoardMessage(message);
}

} // namespace

Unit &downloadUnit()
{
    return state;
}

bool hasFirmwareImage(int board)
{
    const QString path = FirmwareFileName(board);
    if (!needsImageFromHere(board) || platform::fileSize(path).value_or(0) > 0) {
        state->boardsWithoutImage.erase(board);
        return true;
    }
    if (state->boardsWithoutImage.insert(board).second) {
        const QString sentence =
            QString("Board %1 needs its firmware, but \"%2\" is missing. Restore the file.")
                .arg(board + 1)
                .arg(path);
        base::reportFailure(downloadPlace, sentence);
        base::ShowSafeMessage(sentence);
    }
    return false;
}

bool isDownloadDue(int board)
{
    const auto next = state->nextTriesMs.find(board);
    return hasFirmwareImage(board)
           && (next == state->nextTriesMs.end() || base::GetTickCount64ms() >= next->second);
}

void DownloadFirmwareFiles(int board)
{
    if (*shared().downloadBoard != noDownload || !hasFirmwareImage(board))
        return;
    CheckFileVersion(0, records::wordTrue);
    *shared().downloadBoard = board;
    state->dueResets.erase(board);
    base::ReportSysEvent(
        {.SysEventType = base::EventType::Normal, .SysEventID = downloadEvent, .Brd = board});
    base::guarded(downloadPlace, [&] { return forgetBinFooter(board); });
    const bool goesOnElsewhere = base::guarded(downloadPlace, false, [&]() -> Result<bool> {
        if (takesPacedDownload(board) && neighbours::watchdogs().InitDownload(board))
            return true;
        return download(board).map([] { return false; });
    });
    if (goesOnElsewhere)
        return;
    endDownload(board);
    noteOutcome(board);
}

void endDownload(int board)
{
    if (*shared().downloadBoard != board)
        return;
    *shared().downloadBoard = noDownload;
    // It tells of its channels in turn.
    for (const int channel : channelsOf(board)) {
        if (!fetchDataPoints(channel))
            break;
        pollDueBoards();
    }
}

bool configureChannelBoard(int board)
{
    const bool configurationComesLast = isOneOf(+shared().boards[board].brdType, 0, 4, 7);
    if (!configurationComesLast)
        SendBoardConfig(board);
    const std::optional interrupted = setUpChannels(board);
    if (configurationComesLast)
        SendBoardConfig(board);
    if (!interrupted)
        return false;
    endDownload(board);
    std::ranges::for_each(*interrupted, neighbours::start().restartAfterReset);
    return true;
}

void resetForDownload(int board)
{
    if (const std::vector<int> channels = channelsOf(board); !channels.empty())
        fetchDataPoints(channels.front());
    const auto outcome = Outcome(ResetBoard(board));
    if (isChannelBoard(board) && !wasAnswered(outcome))
        state->dueResets.insert(board);
    else
        state->dueResets.erase(board);
}

void resetIfDue(int board)
{
    if (state->dueResets.contains(board) && BoardLinkState(board) == LinkRecord::healthy)
        resetForDownload(board);
}

void SendAuxDownloadNotice(int board)
{
    const int auxBoard = board - shared().boards.count();
    if (auxBoard < 0)
        return;
    if (settings().SystemType == 1 && settings().R340_Enabled) {
        sendToAuxUnit(board, u"AICNFG", auxConfigCommand, {0, 4, 0, 0});
        base::guarded(downloadPlace, [&] { return showOnFixtureDisplay(auxBoard, u"DOWNLOAD"); });
    } else {
        sendToAuxUnit(board, u"DIGOUT", digitalOutCommand, {0, 2, 3, 152});
        WaitPolling(settleSeconds);
    }
}

void SendBoardWordPair(int board, quint16 first, quint16 second)
{
    base::guarded(wordPairPlace, [&] {
        MsgType message = boardRequest(board, wordPairCommand);
        put<std::array<quint16, 2>>(message, parametersOffset, {first, second});
        SendBoardMessage(message);
    });
}

} // namespace engine::link
