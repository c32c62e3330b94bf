#include "engine/link/firmware/download.h"

#include "boards/naming.h"
#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/filetransfer.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/periodic.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "records/system.h"

#include <QScopedValueRollback>

#include <map>
#include <set>

namespace engine::link {
namespace {

using base::settings;
using base::shared;

constexpr int downloadPlace = 750;
constexpr int downloadEvent = 1;
constexpr int noDownload = -1;
constexpr double settleSeconds = 0.1;

struct SetUp {
    int board;
    BoardWork work;
    std::function<void()> ended;
    bool isAtWork = false;
    qint64 pieceTookMs = 0, pieceEndedMs = 0;
};

// On system types 6 and 7 the processor boards are programmed before the channels are set up, which may take
// minutes. On type 7 they then give the channel board its image.
struct ProcessorWait {
    int setUp = 0; // its number; none before the board's turn
    quint64 beganMs = base::GetTickCount64ms();
    bool operatorWasTold = false;

    bool isLong() const
    {
        constexpr quint64 usualMs = 180'000;
        return base::GetTickCount64ms() - beganMs >= usualMs;
    }
};

struct State {
    std::optional<SetUp> setUp;
    int setUpNumber = 0, lastSetUpNumber = 0;
    std::set<int> boardsWithoutImage;            // these boards go on asking with every poll
    std::set<int> dueResets;                     // of channel boards that were out of reach
    std::map<int, ProcessorWait> processorWaits; // by channel board
};

constinit UnitOf<State> state;

void tellIfLate(int board, ProcessorWait &wait)
{
    if (!wait.isLong() || std::exchange(wait.operatorWasTold, true))
        return;
    base::ShowSafeMessage(boards::boardWithAddress(board)
                          + " has not got its firmware from its processor board, and its tests stand still. "
                            "Check both boards.");
}

bool isReadyForSetUp(int board)
{
    const auto wait = state->processorWaits.find(board);
    return wait != state->processorWaits.end() && wait->second.setUp != 0 && !isInLoader(board)
           && !neighbours::devices().areAuxBoardsBeingProgrammed();
}

// Returns whether the board's image is missing. The operator is told once.
bool tellIfImageIsMissing(int board)
{
    const QString path = FirmwareFileName(board);
    if (!needsImageFromHere(board) || platform::fileSize(path).value_or(0) > 0) {
        state->boardsWithoutImage.erase(board);
        return false;
    }
    if (state->boardsWithoutImage.insert(board).second) {
        const QString sentence =
            QString("Board %1 needs its firmware, but \"%2\" is missing. Restore the file.")
                .arg(board + 1)
                .arg(path);
        base::reportFailure(downloadPlace, sentence);
        base::ShowSafeMessage(sentence);
    }
    return true;
}

BoardWork download(int board)
{
    if (needsImageFromHere(board)) {
        const Result<void> sent = co_await SendFileToBoard(board, FirmwareFileName(board));
        if (!sent)
            co_return sent;
    }
    co_return co_await setUpBoard(board);
}

// Returns false when that was the last piece.
bool doNextPiece(SetUp &setUp)
{
    const QScopedValueRollback atWork(setUp.isAtWork, true);
    const qint64 begin = base::PerfCounterMs();
    const bool goesOn = base::guarded(downloadPlace, false, [&]() -> Result<bool> {
        if (setUp.work.advance())
            return true;
        return setUp.work.result().map([] { return false; });
    });
    setUp.pieceEndedMs = base::PerfCounterMs();
    setUp.pieceTookMs = setUp.pieceEndedMs - begin;
    excuseWait(setUp.pieceTookMs);
    return goesOn;
}

} // namespace

Unit &downloadUnit()
{
    return state;
}

bool needsImageFromHere(int board)
{
    return base::arrays().boardComms[board].BoardType != EdaBoard
           && !(isChannelBoard(board) && settings().SystemType >= 7);
}

bool tellWhatPreventsDownload(int board)
{
    if (isDownloadUnderWay() || tellIfImageIsMissing(board))
        return true;
    const auto wait = state->processorWaits.find(board);
    if (wait == state->processorWaits.end() || wait->second.setUp == 0 || isReadyForSetUp(board))
        return false;
    if (isInLoader(board) && !needsImageFromHere(board))
        tellIfLate(board, wait->second);
    return !isInLoader(board) || !needsImageFromHere(board); // or else the board was reset once more
}

bool isDownloadUnderWay()
{
    return state->setUp || *shared().downloadBoard != noDownload;
}

std::map<int, int> setUpsUnderWay()
{
    std::map<int, int> numbers;
    for (const auto &[board, wait] : state->processorWaits) {
        if (wait.setUp != 0 && !wait.isLong())
            numbers[board] = wait.setUp;
    }
    if (isDownloadUnderWay())
        numbers[state->setUp ? state->setUp->board : *shared().downloadBoard] = state->setUpNumber;
    for (const auto &[server, number] : neighbours::batteries().setUpsUnderWay())
        numbers[-1 - server] = number;
    return numbers;
}

bool takesPacedDownload(int board)
{
    return isChannelBoard(board) && settings().SystemType == 0 && takesSecondGenImage(board)
           && base::arrays().boardComms[board].CommType != base::TBoardComms::udp;
}

void DownloadFirmwareFiles(int board)
{
    if (isDownloadUnderWay() || tellIfImageIsMissing(board))
        return;
    const bool hasImage = isReadyForSetUp(board);
    const auto wait = state->processorWaits.extract(board);
    state->setUpNumber = hasImage ? wait.mapped().setUp : ++state->lastSetUpNumber;
    *shared().downloadBoard = board;
    state->dueResets.erase(board);
    if (hasImage) {
        restBoard(board, settleSeconds);
        return setUpAfterDownload(board, {});
    }
    CheckFileVersion(0, records::wordTrue);
    base::ReportSysEvent(
        {.SysEventType = base::EventType::Normal, .SysEventID = downloadEvent, .Brd = board});
    base::guarded(downloadPlace, [&] { return forgetBinFooter(board); });
    const bool hasBegun = base::guarded(downloadPlace, [&] {
        if (!takesPacedDownload(board) || !neighbours::watchdogs().InitDownload(board))
            state->setUp.emplace(board, download(board));
    });
    if (!hasBegun)
        endDownload(board);
}

void setUpAfterDownload(int board, std::function<void()> ended)
{
    state->setUp.emplace(board, configureChannelBoard(board), std::move(ended));
}

bool goOnWithSetUp(bool othersWait)
{
    if (!state->setUp || state->setUp->isAtWork || isPolling() || !isReady(state->setUp->board))
        return false;
    SetUp &setUp = *state->setUp;
    if (othersWait && base::PerfCounterMs() - setUp.pieceEndedMs < setUp.pieceTookMs)
        return false;
    if (doNextPiece(setUp))
        return true;
    const SetUp over = *std::exchange(state->setUp, std::nullopt);
    endDownload(over.board);
    if (over.ended)
        base::guarded(downloadPlace, over.ended);
    return true;
}

void noteFirmwareRequest(int board)
{
    if (isChannelBoard(board) && !needsImageFromHere(board))
        state->processorWaits.try_emplace(board);
}

void waitForProcessors(int board)
{
    neighbours::devices().ProgramAuxBoards();
    state->processorWaits[board] = {.setUp = state->setUpNumber};
}

bool awaitsSetUp(int board)
{
    return state->processorWaits.contains(board);
}

bool hasYetToTakeTests(int board)
{
    const bool waitsForItsTurn = isInLoader(board) && !state->boardsWithoutImage.contains(board);
    return isBeingSetUp(board) || awaitsSetUp(board) || waitsForItsTurn || state->dueResets.contains(board);
}

bool willTakeTests(int board)
{
    return hasYetToTakeTests(board) && BoardLinkState(board) != 0;
}

void finishSetUp(int board)
{
    while (isBeingSetUp(board) && !state->setUp->isAtWork && !isPolling()) {
        if (!goOnWithSetUp())
            WaitPolling(0.001);
    }
}

bool isBeingSetUp(int board)
{
    return state->setUp && state->setUp->board == board;
}

bool hearsOnlyItsSetUp(int board)
{
    return isBeingSetUp(board) && !state->setUp->isAtWork && *shared().downloadBoard == board;
}

void endDownload(int board)
{
    if (*shared().downloadBoard != board)
        return;
    *shared().downloadBoard = noDownload;
    // The board tells of its channels in turn.
    for (const int channel : channelsOf(board)) {
        if (!fetchDataPoints(channel))
            break;
        pollDueBoards();
    }
}

void resetForDownload(int board)
{
    if (const std::vector<int> channels = channelsOf(board); !channels.empty())
        fetchDataPoints(channels.front());
    const auto outcome = Outcome(ResetBoard(board));
    if (isChannelBoard(board) && !wasAnswered(outcome))
        resetWhenInReach(board);
    else
        state->dueResets.erase(board);
}

void resetWhenInReach(int board)
{
    if (!awaitsSetUp(board)) // or a reset would only take away what the board is getting
        state->dueResets.insert(board);
}

bool resetIfDue(int board)
{
    if (!state->dueResets.contains(board) || BoardLinkState(board) != LinkRecord::healthy)
        return false;
    resetForDownload(board);
    return true;
}

} // namespace engine::link
