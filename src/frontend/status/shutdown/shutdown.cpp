#include "frontend/status/shutdown/shutdown.h"

#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/mainwindow.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/shutdown/closedown.h"
#include "frontend/status/shutdown/stopsweep.h"
#include "platform/oneof.h"
#include "platform/texts/namedbynumber.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/position.h"
#include "widgets/windows/busycursor.h"

namespace frontend {
namespace {

using platform::isOneOf;
using enum records::ChannelState;

constexpr int shutdownPlace = 710;
constexpr double passSeconds = 0.01, analyzerStopSeconds = 0.1;
constexpr int everyDueBoard = -1, shutdownCaller = 16;
constexpr quint8 resetCommand = 248;

// A high-power channel that was started runs once its relays are checked. Until then it takes no stop, and
// tells of no other mode. A board that is down doesn't tell when that is over.
bool isConnecting(int channel)
{
    return dll::T5STFLAG(channel) != 0 && !dll::BoardStatusFailed(state().extParams[channel].BrdNr);
}

bool isAtRest(int channel)
{
    using enum records::Mode;
    return !isConnecting(channel)
           && isOneOf(records::modeOf(state().status[channel]), Idle, WaitingForChamber, NeedsPc, Problem,
                      Suspended, EndOfProcedure);
}

QString unwrittenPoints()
{
    std::vector<qint64> numbers;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (dll::HoldsDataPoints(channel))
            numbers.push_back(shownNumber(channel));
    }
    if (numbers.empty())
        return {};
    return QString(" Data points of %1 are not on the disk yet and would be lost.")
        .arg(platform::namedByNumber("channel", numbers));
}

void stopLast()
{
    for (int channel = 0; channel < channelCount(); ++channel)
        stopByRule(channel, lastRule);
}

void resetBoardsForSafety()
{
    if (!(state().EngineRequests & (records::ShutDownAfterTooManyEvents | records::ShutDownAfterFatalError)))
        return;
    for (int board = 0; board < settings().Channel_Controller_Boards; ++board)
        SendPreparedMessage(MasterMessage(board).set(resetCommand));
}

} // namespace

void Shutdown::shutdown_click()
{
    if (m_phase == Phase::None)
        run();
}

void Shutdown::shutDownUnattended()
{
    m_unattended = true;
    if (isOneOf(m_phase, Phase::None, Phase::Asking))
        run();
}

void Shutdown::run()
{
    bool goesOn =
        askUnlessUnattended(confirmEndOfTests, "Shutdown will suspend all active tests and stop program.");
    if (goesOn) {
        stopTests();
        const QString running = stillRunning();
        if (!running.isEmpty())
            qWarning().noquote() << running; // an unattended shutdown has nobody to tell
        mainWindow().showStatus(running.isEmpty() ? "Shutdown Complete" : running);
        goesOn = askUnlessUnattended(confirmCommand,
                                     (running.isEmpty() ? "All active positions SHUTDOWN." : running)
                                         + unwrittenPoints() + " Stop Program ?")
                 && settlePowerFailures();
    }
    if (m_phase == Phase::Ended) // an unattended shutdown came while a question was open
        return;
    if (!goesOn) {
        m_phase = Phase::None;
        return holdStarts(false);
    }
    m_phase = Phase::Ended;
    guarded(shutdownPlace, [this] { stopLatecomers(); });
    guarded(shutdownPlace, stopLast);
    closeDown();
}

bool Shutdown::askUnlessUnattended(bool (*confirm)(const QString &), const QString &question)
{
    if (m_unattended)
        return true;
    m_phase = Phase::Asking;
    return confirm(question) && m_phase != Phase::Ended;
}

void Shutdown::holdStarts(bool held)
{
    m_holdsStarts = held;
    dll::HoldStarts(records::wordBool(held));
}

void Shutdown::stopTests()
{
    m_phase = Phase::Stopping;
    const widgets::BusyCursor busy;
    m_stopped.clear();
    guarded(shutdownPlace, [this] {
        holdStarts(true);
        stopSweep(shutdownRule, [this](int channel, records::ChannelState found) {
            if (stateOf(channel) == NoController) // can't be heard to stop
                return;
            m_stopped.insert(channel);
            if (found == EDA)
                DelaySeconds(analyzerStopSeconds);
            pollMeanwhile();
        });
        dll::StorePosXX(allChannels);
    });
    guarded(shutdownPlace, [this] { waitForBoards(); });
    guarded(shutdownPlace, resetBoardsForSafety);
    m_display.endWaiting();
}

void Shutdown::waitForBoards()
{
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (isOneOf(stateOf(channel), PowerFail, ShutDown) || isConnecting(channel))
            m_stopped.insert(channel);
    }
    // With many silent boards a pass takes ten times as long, and the power may not last.
    constexpr int longestPassMs = 30;
    const quint64 end = platform::tick64() + quint64(m_passes) * longestPassMs;
    for (int pass = 0; pass < m_passes && platform::tick64() < end; ++pass) {
        // Each time, since the ten-second branch writes there too.
        mainWindow().showStatus(
            "Please wait while shutting system down. NOT WAITING WILL CAUSE UNPREDICTABLE RESULTS!!!");
        m_display.showWaiting(pass, m_passes);
        DelaySeconds(passSeconds);
        dll::PollTester(everyDueBoard, 0, shutdownCaller);
        stopLatecomers();
        if (std::ranges::all_of(m_stopped, isAtRest))
            return;
    }
}

// The board runs by itself: a channel may have left its wait for a chamber since the sweep.
void Shutdown::stopLatecomers()
{
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (shutdownRule.shutsDown(stateOf(channel)) && stopByRule(channel, shutdownRule))
            m_stopped.insert(channel);
    }
}

// Also those that got no stop, such as the channels of a lost board. Empty when all are at rest.
QString Shutdown::stillRunning() const
{
    QStringList numbers;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (!isAtRest(channel))
            numbers << QString::number(shownNumber(channel));
    }
    if (numbers.isEmpty())
        return {};
    return QString("These channels have not stopped and may still be running: %1.").arg(numbers.join(", "));
}

bool Shutdown::settlePowerFailures()
{
    const auto hasFailed = [](const records::VBPositionData &position) { return position.Stat == PowerFail; };
    if (m_unattended || std::ranges::none_of(state().positions, hasFailed))
        return true;
    if (!askUnlessUnattended(confirmCommand, "OK - All POWER FAIL Channels will be changed to SHUTDOWN"))
        return false;
    guarded(shutdownPlace, [] {
        for (int channel = 0; channel < channelCount(); ++channel) {
            if (stateOf(channel) == PowerFail)
                changeState(channel, ShutDown);
        }
    });
    return true;
}

void stopWithoutEvents()
{
    constexpr quint64 longestMs = 10'000;
    const quint64 end = platform::tick64() + longestMs;
    stopBeforeAnyEvent();
    guarded(shutdownPlace, stopLast);
    for (int channel = 0; channel < channelCount(); ++channel)
        reportSuspended(channel);
    for (bool isAnyLeft = true; isAnyLeft && platform::tick64() < end;) {
        platform::sleepMs(int(passSeconds * 1000));
        dll::PollTester(everyDueBoard, 0, shutdownCaller); // which repeats stops that were lost
        isAnyLeft = false;
        for (int channel = 0; channel < channelCount(); ++channel) {
            isAnyLeft |= stateOf(channel) != NoController && !isAtRest(channel);
            if (isConnecting(channel))
                dll::ChStopDLL(channel, 0, 0);
        }
    }
    // Only now: an analyzer that hangs holds this up for many seconds.
    guarded(shutdownPlace, [] { dll::StopFiringControl(); });
    guarded(shutdownPlace, [] { dll::CloseLAN(); });
}

} // namespace frontend
