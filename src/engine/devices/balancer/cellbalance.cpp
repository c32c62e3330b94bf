/*
 * Runs the cell balancers over UDP and gives the rest of the engine plain functions that do
 * nothing, or answer with an empty value or -1, while there is no link. A BalancerLink joins the
 * Balancers logic to a socket, two timers and the test files: requests pass from queue through an
 * outbox per board to the socket, and replies pass from the socket to HandleBalancerReply. One
 * timer steps through polling, state updates and logging, the other supervises the groups. The
 * link sits in state, where InitCellBalance has to put it first, and it outlives
 * CloseCellBalanceUDP.
 */
#include "engine/devices/balancer/cellbalance.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/devices/balancer/balancers.h"
#include "engine/devices/balancer/events.h"
#include "engine/devices/balancer/settings.h"
#include "engine/devices/balancer/windows/setupwindow.h"
#include "engine/watchdogs/events.h"
#include "net/udp.h"
#include "platform/oneof.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/system.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>
#include <deque>
#include <set>

namespace engine::devices {
namespace {

using namespace std::chrono_literals;

constexpr int balancersPlace = 1290;
// Six phases of 200 ms make a cycle of 1.2 s: the poll at its start, the update of the states 400
// ms later, which leaves the replies that long to come in, and the log 200 ms after that.
constexpr auto phaseTime = 200ms, groupPeriod = 1000ms;
enum Phase { PollPhase = 0, UpdatePhase = 2, LogPhase = 3, Phases = 6 };

// A file whose channel has no position counts as not ended, so it stays among the active ones.
bool hasEnded(const QString &testFile)
{
    using enum records::ChannelState;
    const auto &positions = base::shared().positions;
    const int channel = base::ChannelFromExtension(testFile);
    return positions.has(channel)
           && platform::isOneOf(positions[channel].Stat, Available, Selected, Completed, Reset);
}

// The balancers on their socket and timers.
class BalancerLink
{
public:
    explicit BalancerLink(const BalancerSetup &setup)
        : balancers(setup, files,
                    {std::bind_front(&BalancerLink::queue, this), [] { return qint64(platform::tick64()); }}),
          m_outboxes(setup.BalanceData.size())
    {}

    Result<void> OpenBalancerUDP();
    void CloseUDP();

    // Has to stand before balancers, which is handed it on construction: members are built in the
    // order of their declaration.
    BalancerTestFiles files{base::shared().paths.SysPath};
    Balancers balancers;

private:
    // A board's requests behind one that wants a pause.
    struct Outbox {
        // Each request with the pause that has to follow it.
        std::deque<std::pair<QByteArray, std::chrono::milliseconds>> requests;
        bool isPausing = false;
    };

    void queue(int board, const QByteArray &request, std::chrono::milliseconds pause);
    void sendWaiting(std::size_t board);
    void receive(const QByteArray &bytes, const QString &sender);
    void tick();

    std::vector<Outbox> m_outboxes;
    int TimerProgress = 0;
    std::set<QString> m_reportedFailures;
    watchdogs::TickGuard m_guard{balancersPlace};
    QTimer Timer, GroupTimer;
    std::unique_ptr<net::THxUdp> UDP;
};

// The timers start before the ports are set, so a failure here still leaves a link that polls and
// tries to listen again in each cycle. Replies are awaited one port above the destination: 8887
// for 8886.
Result<void> BalancerLink::OpenBalancerUDP()
{
    const int port = balancers.setup.DestPort;
    UDP = std::make_unique<net::THxUdp>();
    UDP->OnDataAvailable = [this](const QByteArray &bytes, const QString &sender, const QString &) {
        receive(bytes, sender);
    };
    UDP->OnNotify = [](const QString &) {}; // it would tell of each try
    Timer.callOnTimeout([this] { m_guard.run([&] { tick(); }); });
    Timer.start(phaseTime);
    GroupTimer.callOnTimeout([this] { m_guard.run([&] { balancers.superviseGroups(); }); });
    GroupTimer.start(groupPeriod);
    return UDP->SetDestinationPort(QString::number(port))
        .and_then([&] { return UDP->SetListeningPort(QString::number(port + 1)); })
        .and_then([&]() -> Result<void> {
            if (!UDP->Listening())
                return failure(
                    QString("The cell balancers can't be heard until port %1 is free.").arg(port + 1));
            return {};
        });
}

void BalancerLink::CloseUDP()
{
    // The timers stop before the socket goes, since tick uses UDP without asking whether it is
    // there. A pause that ends later finds no socket and sends nothing.
    Timer.stop();
    GroupTimer.stop();
    UDP.reset();
}

// Balancers hands its requests over here. Without a socket they are dropped, not kept for later.
void BalancerLink::queue(int board, const QByteArray &request, std::chrono::milliseconds pause)
{
    if (!UDP)
        return;
    m_outboxes.at(std::size_t(board)).requests.emplace_back(request, pause);
    sendWaiting(std::size_t(board));
}

// Sends until the outbox is empty or a request wants a pause, which holds back this board alone.
// Of three requests with pauses of 100, 0 and 0 ms, the first leaves at once and the other two
// together 100 ms later.
void BalancerLink::sendWaiting(std::size_t board)
{
    Outbox &outbox = m_outboxes[board];
    while (UDP && !outbox.isPausing && !outbox.requests.empty()) {
        const auto [request, pause] = outbox.requests.front();
        outbox.requests.pop_front();
        if (UDP->SetDestinationAddress(balancers.setup.BalanceData[board].IPAddress))
            std::ignore = UDP->SendData(request); // what is lost shows as silence
        outbox.isPausing = pause > 0ms;
        if (outbox.isPausing) {
            // With Timer as its context the shot is cancelled when the link is destroyed, so it
            // can't reach an outbox that is gone.
            QTimer::singleShot(pause, Qt::PreciseTimer, &Timer, [this, board] {
                m_outboxes[board].isPausing = false;
                sendWaiting(board);
            });
        }
    }
}

void BalancerLink::receive(const QByteArray &bytes, const QString &sender)
{
    // An exception must not leave through the socket's callback; it becomes a system event.
    try {
        balancers.HandleBalancerReply(sender, bytes);
    } catch (const std::exception &error) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = BalancerEvent::ReceiveFailed,
                              .WinErrorStr = error.what(),
                              .isCausedOutside = true});
    }
}

void BalancerLink::tick()
{
    // Yields the phase to work on now and stores the next, with 0 after 5. Phases 1, 4 and 5 do no
    // more than report failures.
    const int phase = std::exchange(TimerProgress, (TimerProgress + 1) % Phases);
    if (phase == PollPhase) {
        std::ignore = UDP->Listen(); // another program may have held its port until now
        balancers.PollBalancers();
    } else if (phase == UpdatePhase)
        balancers.UpdateBalancerStates();
    else if (phase == LogPhase)
        balancers.LogBalancerSamples();
    if (phase == PollPhase || phase == LogPhase)
        files.ArchiveFinishedBalancerTests(hasEnded);

    // The disk thread merely collects its failures. They are reported from here, each sentence
    // once in the life of the link, so a lasting fault doesn't repeat itself with every sample.
    for (const QString &sentence : files.takeFailures()) {
        if (m_reportedFailures.insert(sentence).second)
            base::reportFailure(balancersPlace, sentence);
    }
}

struct State {
    std::optional<BalancerLink> link;
    widgets::WindowSlot window;
};
constinit UnitOf<State> state;

// Works on a copy and takes it over only after the file has been saved, so a refusal or a failed
// save leaves the running setup as it was. The index of an assignment is that of its board.
Result<void> saveAssignments(const std::vector<BalancerAssignment> &assignments)
{
    BalancerSetup changed = state->link->balancers.setup;
    for (std::size_t index = 0; index < assignments.size(); ++index) {
        TBalancerBoard &board = changed.BalanceData[index];
        const auto [lastPart, channel] = assignments[index];
        // A board that keeps its place is skipped before the check, so it may be in use while
        // others are changed.
        if (board.OctetAddr == lastPart && board.TestChan == channel)
            continue;
        if (!isFreeForBalancers(board.TestChan) || !isFreeForBalancers(channel))
            return failure(channelNotAvailableText); // a test has begun meanwhile
        setBalancerAddress(board, changed.IPAddressRange, lastPart);
        board.TestChan = channel;
    }
    BuildBalancerGroups(changed.BalanceData);
    return SaveCellBalanceIni(changed).map([&] { state->link->balancers.setup = changed; });
}

} // namespace

Unit &cellBalanceUnit()
{
    return state;
}

void InitCellBalance()
{
    if (base::settings().CellBalanceBoards == 0 || state->link)
        return;
    base::guarded(balancersPlace, [] {
        return loadCellBalanceIni(base::settings().CellBalanceBoards, base::channelCount())
            .and_then([](const BalancerSetup &setup) {
                // Writes back the setup with its defaults filled in. The outcome isn't passed on,
                // so a failed save doesn't keep the link from opening.
                base::guarded(balancersPlace, [&] { return SaveCellBalanceIni(setup); });
                return state->link.emplace(setup).OpenBalancerUDP();
            });
    });
}

// The link itself stays: the boards can still be read, and a later InitCellBalance returns without
// opening a socket.
void CloseCellBalanceUDP()
{
    if (state->link)
        state->link->CloseUDP();
}

// A view of the live setup and not a copy, so writing through it changes the boards. Fetch it anew
// instead of keeping it, as saveAssignments replaces the vector's content.
std::span<TBalancerBoard> BalanceData()
{
    return state->link ? std::span(state->link->balancers.setup.BalanceData) : std::span<TBalancerBoard>();
}

int GetBalancingStatus(int channel)
{
    return state->link ? state->link->balancers.GetBalancingStatus(channel) : -1;
}

void StopAndClearBalancing(int channel)
{
    if (state->link)
        state->link->balancers.StopAndClearBalancing(channel);
}

void ForceStopBalancing(int channel)
{
    if (state->link)
        state->link->balancers.ForceStopBalancing(channel);
}

int BoardsOnChan(int channel)
{
    return int(std::ranges::count(BalanceData(), channel, &TBalancerBoard::TestChan));
}

// A board alone on its channel counts as leading too; one that is Complete no longer does.
bool leadsBalancing(int channel)
{
    return std::ranges::any_of(BalanceData(), [&](const TBalancerBoard &board) {
        return board.TestChan == channel && board.GroupOrder != TBalancerBoard::Member
               && board.Status != BalancerState::Complete;
    });
}

QString FindActiveBalancerTest(const QString &address)
{
    return state->link ? state->link->files.FindActiveBalancerTest(address) : QString();
}

extern "C" void SetupCellBalancer()
{
    base::guarded(balancersPlace, [] {
        if (state->link)
            state->window.open(
                [] { return new BalancerSetupWindow(state->link->balancers.setup, saveAssignments); });
    });
}

extern "C" qint16 SetupCellBalancerVisible()
{
    return records::wordBool(state.isLoaded() && state->window.isVisible());
}

} // namespace engine::devices
