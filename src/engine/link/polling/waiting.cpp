#include "engine/link/polling/waiting.h"

#include "boards/naming.h"
#include "engine/api/link.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"

#include <csignal>

namespace engine::link {
namespace {

constexpr int maxStatusTextLength = 255;
constexpr qint16 waitPollingCaller = 4;

qint64 millisecondsOf(double seconds)
{
    return platform::roundTo<quint32>(seconds * 1000).value_or(0);
}

} // namespace

void ShowStatusText(const QString &text)
{
    base::frontEnd().DispText(text.left(maxStatusTextLength).toStdU16String().c_str());
}

bool tellIfCatchingUp(int board)
{
    if (!isCatchingUp(board))
        return false;
    ShowStatusText(boards::boardWithAddress(board)
                   + " is still telling what happened while it was out of reach. Its next procedures and "
                     "resumes wait for that.");
    return true;
}

void SleepSeconds(float seconds)
{
    platform::sleepMs(millisecondsOf(seconds));
}

void WaitWithDoEvents(double seconds)
{
    const quint64 end = base::GetTickCount64ms() + millisecondsOf(seconds);
    while (base::GetTickCount64ms() < end)
        letEventsRun();
}

void WaitPolling(double seconds)
{
    keepPollingUntil(platform::counter() + millisecondsOf(seconds) * platform::counterFrequency / 1000);
}

void waitForBoardOf(int channel, double seconds)
{
    (isPolling() ? pauseBoard : restBoard)(boardNumberOf(channel), seconds);
}

void pollDueBoards()
{
    if (!isRoundRecent())
        PollTester(-1, 0, waitPollingCaller);
}

bool fetchDataPoints(int channel)
{
    constexpr int maxPolls = 1024; // its other channels may make points as fast as they are fetched
    constexpr int mostMissedReplies = 3;
    const int board = boardNumberOf(channel);
    if (isPolling()) // each poll here would be ignored, and look like a board that has no more
        return false;
    int missed = 0;
    for (int polls = 0; polls < maxPolls && missed < mostMissedReplies; ++polls) {
        const bool gotPoints = PollTester(qint16(board), 0, waitPollingCaller) == GotDataPoints;
        const bool hasAnswered = BoardLinkState(board) == LinkRecord::healthy;
        if (hasAnswered && !gotPoints)
            return true;
        missed += !hasAnswered;
        pollDueBoards();
    }
    return missed < mostMissedReplies;
}

// Lets the front end try its crash handling.
extern "C" void CrashDll()
{
    std::raise(SIGSEGV);
}

} // namespace engine::link
