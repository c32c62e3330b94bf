/*
 * Sends a firmware image to one board block by block and afterwards resumes the tests that the
 * board's reset interrupted. InitDownload loads the image and sends the first block; repeated
 * calls of ProceedDownload send the rest, at most one per interval. The last block passes finish
 * on to the board's setup, and until finish clears BrdNum the download still counts as running.
 * finish also collects the channels to resume, which a one-second timer then works off one at a
 * time.
 */
#include "engine/watchdogs/firmware/paceddownload.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/images.h"
#include "engine/link/firmware/setuptime.h"
#include "engine/link/polling/polling.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/watchdogs/events.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/suspending.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <QTimer>

#include <set>

namespace engine::watchdogs {
namespace {

using namespace std::chrono_literals;
using base::shared;
using records::ChannelState;

constexpr int resumePlace = 883;
constexpr int autoResumeEvent = 490;

constexpr qsizetype blockSize = 1000;
constexpr int blockHeadLength = 17;
constexpr quint8 moreFollowsCommand = 16, lastBlockCommand = 17;
constexpr int shortestIntervalMs = 40;
constexpr double firmwareStartSeconds = 0.1;

struct PacedDownload {
    PacedDownload() { ResumeTimer.callOnTimeout(downloadResumeTick); }

    std::optional<int> BrdNum;
    QByteArray image;
    qsizetype FPos = 0;
    quint64 LastTxTime_ms = 0;
    quint64 TxInterval_ms = 0;

    std::set<int> ChansToResume;
    link::Patience patience{0};
    QTimer ResumeTimer;
    TickGuard resumeGuard{resumePlace};
};

constinit UnitOf<PacedDownload> state;

bool resumesByItself()
{
    return base::settings().AutoResumeAfterBoardReset == 1 && base::arePlacesKnown();
}

// Asked when the channels are collected and again before each resume, since the status or the need
// to stand may have changed in between.
bool wasInterrupted(int channel)
{
    return !link::mustStand(channel) && records::isBoardReset(shared().status[channel].RF2);
}

void finish()
{
    // The channels join those that an earlier download may have left, and the wait starts afresh
    // for them all. BrdNum is cleared last because the loop still needs it.
    if (resumesByItself()) {
        for (const int channel : link::channelsOf(*state->BrdNum)) {
            if (wasInterrupted(channel)) // whether it shows already that its board is back or not
                state->ChansToResume.insert(channel);
        }
        state->patience = link::Patience(link::otherBoardsMs);
        state->ResumeTimer.start(1s);
    }
    state->BrdNum.reset();
}

// Nobody waits for the board's acknowledgement, and no block is repeated.
void sendBlock()
{
    const QByteArray block = state->image.mid(state->FPos, blockSize);
    // With an image of 2500 bytes the blocks start at 0, 1000 and 2000. The third holds 500 bytes,
    // and 2000 + 500 reaches the size, so it goes out as the last one, with a length of 500 + 17 =
    // 517.
    const bool isLast = state->FPos + block.size() >= state->image.size();
    records::MsgType message =
        link::boardRequest(*state->BrdNum, isLast ? lastBlockCommand : moreFollowsCommand);
    link::setLengths(message, block.size() + blockHeadLength, blockHeadLength);
    link::put<quint16>(message, link::parametersOffset, quint16(state->FPos));
    link::putBytes(message, link::parametersOffset + 2, block);
    link::SendBoardMessage(message, {.TimeOutMS = 0});
    state->FPos += block.size();
    if (isLast) {
        link::pauseBoard(*state->BrdNum, firmwareStartSeconds);
        link::setUpAfterDownload(*state->BrdNum, finish);
    }
}

void resumeNext()
{
    if (awaitsPower()) // which then resumes them itself
        state->ChansToResume.clear();
    // Channels that don't qualify yet stay in the set and are looked at again on the next tick.
    const auto next = std::ranges::find_if(state->ChansToResume, [](int channel) {
        return shared().positions[channel].Stat == ChannelState::Problem && wasInterrupted(channel)
               && !link::awaitOtherBoards(channel);
    });
    // The timer stops only when no channel has been ready for the whole of the patience, which
    // starts anew with each one found. An empty set waits this out too.
    if (next == state->ChansToResume.end()) {
        if (state->patience.isOver()) {
            state->ResumeTimer.stop();
            state->ChansToResume.clear();
        }
        return;
    }
    state->patience = link::Patience(link::otherBoardsMs);
    // Taken out before the load, so a resume that fails isn't tried again by this timer.
    const int channel = state->ChansToResume.extract(next).value();
    ResumePosDLL(channel, 0);
    if (shared().positions[channel].Stat == ChannelState::Problem) // its reload has failed, and said why
        return;
    reportForChannel(channel, {.SysEventType = EventType::Normal, .SysEventID = autoResumeEvent});
    if (shared().positions[channel].Flags & records::waveformRunsFlag)
        link::SendGotoStep(channel, records::StopReason::BoardReset);
}

} // namespace

Unit &pacedDownloadUnit()
{
    return state;
}

bool InitDownload(int board)
{
    const Result<QByteArray> image = platform::readFile(link::FirmwareFileName(board));
    if (!image || image->isEmpty())
        throw std::runtime_error(
            (image ? link::FirmwareFileName(board) + " is empty." : image.error()).toStdString());
    const int interval = platform::IniFile::load(base::systemFile(u"System.ini"))
                             .value_or(platform::IniFile())
                             .readInt(u"Misc_Options", u"FirmwareDownloadInterval_ms", shortestIntervalMs);
    // Nothing in the state changes until the image has been read, so a start that throws leaves it
    // as it was.
    state->BrdNum = board;
    state->image = *image;
    state->FPos = 0;
    state->LastTxTime_ms = 0;
    // A setting of 10 is raised to 40, one of 100 stays.
    state->TxInterval_ms = std::max(interval, shortestIntervalMs);
    return ProceedDownload();
}

bool ProceedDownload()
{
    const quint64 now = base::GetTickCount64ms();
    // Once FPos has reached the image's size nothing more is sent, but the result stays true until
    // finish has run.
    if (state->BrdNum && state->FPos < state->image.size()
        && now >= state->LastTxTime_ms + state->TxInterval_ms) {
        sendBlock();
        state->LastTxTime_ms = now;
    }
    return state->BrdNum.has_value();
}

bool isResumeDueAfterReset(int channel)
{
    // The set is filled only when the board's setup is over. Until then the board's kind, its
    // readiness for tests and the setting decide in its place.
    const int board = link::boardNumberOf(channel);
    const bool isBeingReset =
        link::takesPacedDownload(board) && link::willTakeTests(board) && resumesByItself();
    return (isBeingReset || state->ChansToResume.contains(channel))
           && (wasInterrupted(channel) || link::mayRunOutOfReach(channel))
           && link::isOneOf(shared().positions[channel].Stat, ChannelState::Problem,
                            ChannelState::NoController);
}

void downloadResumeTick()
{
    if (!link::isPolling()) // the load of a resume keeps the boards polled
        state->resumeGuard.run(resumeNext);
}

} // namespace engine::watchdogs
