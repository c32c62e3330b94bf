#include "engine/link/firmware/setup.h"

#include "boards/naming.h"
#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/commands/filetransfer.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/shellstatus.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/libraries.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/namedbynumber.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/suspending.h"

namespace engine::link {
namespace {

using base::settings;
using base::shared;
using neighbours::ReloadOutcome;
using records::ChannelState;

constexpr int moduleImagePlace = 420, wordPairPlace = 450, setUpPlace = 750;
constexpr int calibrationResentEvent = 67;
constexpr quint8 wordPairCommand = 19, digitalOutCommand = 6, auxConfigCommand = 7;
constexpr double settleSeconds = 0.1;

struct InterruptedTest {
    int channel;
    int wishesToStand; // counted when its board had the test back
};

const base::TBoardComms &commsOf(int board)
{
    return base::arrays().boardComms[board];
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

// A board is out of reach only when it has missed many polls in a row.
bool askWhetherInReach(int board)
{
    MsgType poll;
    BuildPollMessage(board, poll);
    while (!isOneOf(BoardLinkState(board), 0, LinkRecord::healthy)) {
        SendBoardMessage(poll, {.TimeOutMS = commsOf(board).PingTimeOut});
        pollDueBoards();
    }
    return BoardLinkState(board) != 0;
}

// Whether the data file may come back: a network disk may be there later than the tester.
bool mayGetItsDataFileBack(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    return position.HdrPtr != 0 && !mustLoad(position) && !isLineDue(position)
           && !isOneOf(position.Stat, ChannelState::Available, ChannelState::Selected, ChannelState::Reset,
                       ChannelState::PowerFail);
}

// Keeps a test that could not be loaded for its resume, which loads it anew. Returns whether that has to wait
// for its data file.
bool keepTestForResume(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    // The next line of a regime counts as over, too, until it is started.
    const bool isOver = position.Stat == ChannelState::Completed
                        || (isEndDealtWith(position) && position.Stat != ChannelState::Starting);
    const bool hasFile = base::hasActiveDataFile(channel);
    if (position.Stat == ChannelState::Start || isOver || !base::ownsDataFile(channel)
        || !(hasFile || mayGetItsDataFileBack(channel)))
        return false;
    keepStanding(channel);
    base::publishState(channel, ChannelState::Suspended);
    if (hasFile)
        base::ShowSafeMessage(
            boards::boardWithAddress(boardNumberOf(channel))
            + QString(" was reset, and could not get the test of channel %1 back. See to the cause, then "
                      "resume the channel.")
                  .arg(base::shownNumber(channel)));
    return !hasFile;
}

// Whether the board was reset. Its processor board may have given it its image since.
bool hasLostTests(int board)
{
    return isInLoader(board) || awaitsSetUp(board);
}

// Returns whether the board was reset in the midst of its set-up.
bool askWhetherReset(int board)
{
    MsgType poll;
    BuildPollMessage(board, poll);
    SendBoardMessage(poll, {.TimeOutMS = commsOf(board).PingTimeOut});
    return hasLostTests(board);
}

// Repeats a configuration that was lost, or else the board would go on with its defaults. Returns false when
// the board falls silent.
bool configure(int board)
{
    constexpr int attempts = 3;
    for (int attempt = 1; !SendBoardConfig(board); ++attempt) {
        if (!askWhetherInReach(board))
            return false;
        if (attempt == attempts)
            break;
    }
    return true;
}

// Gives the channel its calibration and its test. Returns nothing when the board falls silent meanwhile, or
// sits in its loader.
std::optional<ReloadOutcome> setUpChannel(int board, int channel)
{
    constexpr int attempts = 3;
    for (int attempt = 1;; ++attempt) {
        const ReloadOutcome outcome =
            calibrate(channel) ? neighbours::start().reloadAfterReset(channel) : ReloadOutcome::Failed;
        // In a moment's silence the board may have missed the test. Other failures would only come again.
        const bool hasMissedIt =
            outcome == ReloadOutcome::Failed && BoardLinkState(board) != LinkRecord::healthy;
        if (!askWhetherInReach(board) || hasLostTests(board))
            return std::nullopt;
        if (!hasMissedIt || attempt == attempts)
            return outcome;
    }
}

// Lets an interrupted test go on, unless somebody has stopped it since, or has asked for another one.
void goOn(const InterruptedTest &test)
{
    if (standstillWishes(test.channel) == test.wishesToStand
        && shared().positions[test.channel].Stat != ChannelState::Start)
        neighbours::start().restartAfterReset(test.channel);
}

// The image of the modules behind a board of the second or third generation.
BoardWork sendSmbFirmware(int board)
{
    const int generation = commsOf(board).SMBtype;
    const Result<void> sent = co_await SendFileToBoard(
        board, shared().paths.TrevikPath + (generation == 2 ? "\\SMB2_CAN.hex" : "\\SMB3.hex"));
    if (!sent)
        base::reportFailure(moduleImagePlace, sent.error());
    co_return {};
}

BoardWork setUpChannelBoard(int board)
{
    restBoard(board, settleSeconds);
    co_await Rest();
    if (!isOneOf(+settings().SystemType, 6, 7))
        co_return co_await configureChannelBoard(board);
    waitForProcessors(board);
    co_return {};
}

BoardWork setUpAuxBoard(int board)
{
    SendAuxDownloadNotice(board);
    restBoard(board, settleSeconds);
    co_await Rest();
    for (int auxBoard = 0; auxBoard < shared().auxBoards.count(); ++auxBoard)
        SendAuxDownloadNotice(shared().boards.count() + auxBoard);
    co_return {};
}

BoardWork setUpThirdGenerationServer(int board)
{
    const int smbBoard = board - shared().boards.count() - shared().auxBoards.count();
    restBoard(board, settleSeconds);
    co_await Rest();
    ShowStatusText(QString("Setting SMB3 server: %1").arg(board + 1));
    SendBoardWordPair(board, 1, base::arrays().smbSetup[smbBoard].Pos[0].Pos[0].ClientPingPeriod);
    restBoard(board, 0.01);
    co_await Rest();
    ShowStatusText(QString("Downloading SMB3 client to: %1").arg(board + 1));
    co_await sendSmbFirmware(board);
    ShowStatusText(" ");
    co_return {};
}

BoardWork setUpSmartBatteryBoard(int board)
{
    if (commsOf(board).SMBtype == 3)
        co_return co_await setUpThirdGenerationServer(board);
    if (commsOf(board).SMBtype == 2) {
        restBoard(board, 2 * settleSeconds);
        co_await Rest();
        SendBoardWordPair(board, 0, 0);
        co_await sendSmbFirmware(board);
    }
    restBoard(board, settleSeconds);
    co_await Rest();
    ReloadSmbBoardScanLists(board);
    co_return {};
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

bool isInLoader(int board)
{
    return GetBoardLinkStates().at(BoardSlot(board)) == LinkRecord::inLoader;
}

bool hasLostOutputs(int board)
{
    return *shared().downloadBoard == board || isInLoader(board) || awaitsSetUp(board);
}

BoardWork setUpBoard(int board)
{
    if (isChannelBoard(board))
        co_return co_await setUpChannelBoard(board);
    if (commsOf(board).BoardType == AuxInputBoard)
        co_await setUpAuxBoard(board);
    else if (commsOf(board).BoardType != EdaBoard)
        co_await setUpSmartBatteryBoard(board);
    co_return RefreshBinFooter(board);
}

BoardWork configureChannelBoard(int board)
{
    const int type = settings().SystemType;
    const bool configurationComesLast = isOneOf(+shared().boards[board].brdType, 0, 4, 7);
    bool isComplete = configurationComesLast || configure(board);
    std::vector<InterruptedTest> interrupted;
    std::vector<qint64> withoutFile;
    for (const int channel : channelsOf(board)) {
        if (!isComplete)
            break;
        const std::optional outcome = setUpChannel(board, channel);
        isComplete = outcome.has_value();
        if (!isComplete)
            break;
        if (*outcome == ReloadOutcome::WasInterrupted)
            interrupted.push_back({channel, standstillWishes(channel)});
        if (*outcome == ReloadOutcome::Failed && keepTestForResume(channel))
            withoutFile.push_back(base::shownNumber(channel));
        superviseMeanwhile();
        restBoard(board, type >= 1 && type <= 5 ? 0.02 : settleSeconds);
        co_await Rest();
        isComplete = !askWhetherReset(board);
    }
    if (!withoutFile.empty())
        base::ShowSafeMessage(boards::boardWithAddress(board)
                              + " was reset, and could not get the tests back whose data files are out of "
                                "reach: "
                              + platform::namedByNumber("channel", withoutFile)
                              + ". Check the data folder, then resume them.");
    if (!isComplete || (configurationComesLast && !configure(board))) {
        resetWhenInReach(board);
        co_return {};
    }
    if (restoreShellOutputs(board)) {
        const quint64 contactsClose = base::GetTickCount64ms() + contactDelayMs();
        while (base::GetTickCount64ms() < contactsClose && !askWhetherReset(board))
            co_await Rest();
    }
    // Tests whose stop is still pending stay as they are: the next status shows them standing, and nobody
    // would know of their stops any more.
    std::erase_if(interrupted, [](const InterruptedTest &test) { return isStopPending(test.channel); });
    endDownload(board);
    for (const InterruptedTest &test : interrupted) {
        goOn(test);
        co_await Rest();
    }
    co_return RefreshBinFooter(board);
}

void SendAuxDownloadNotice(int board)
{
    const int auxBoard = board - shared().boards.count();
    if (auxBoard < 0)
        return;
    if (settings().SystemType == 1 && settings().R340_Enabled) {
        sendToAuxUnit(board, u"AICNFG", auxConfigCommand, {0, 4, 0, 0});
        base::guarded(setUpPlace, [&] { return showOnFixtureDisplay(auxBoard, u"DOWNLOAD"); });
    } else {
        sendToAuxUnit(board, u"DIGOUT", digitalOutCommand, {0, 2, 3, 152});
        restBoard(board, settleSeconds);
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
